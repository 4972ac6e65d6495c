# The precompiled headers contain what most rooms include anyway.

set(engine_includes
  algorithm array atomic chrono cmath condition_variable deque filesystem functional map memory mutex optional
  span thread unordered_map vector
  QByteArray QCoreApplication QDateTime QDir QFile QFileInfo QHash QList QMap QObject QPointer QRegularExpression
  QSet QString QStringList QUrl QVariant)
set(widget_includes ${engine_includes} QApplication QBoxLayout QDialog QKeyEvent QLabel QMenu QPainter QPushButton)

precompiled(engine_headers HEADERS ${engine_includes} LINK Qt6::Core)
precompiled(widget_headers HEADERS ${widget_includes} LINK Qt6::Widgets)
