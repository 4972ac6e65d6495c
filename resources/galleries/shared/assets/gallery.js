// The slide show, and keys and swipes for the page about a single picture.
"use strict";

function onSwipe(element, step) {
  let start = null;
  element.addEventListener("touchstart", event => {
    start = event.touches.length === 1 ? event.touches[0] : null;
  }, {passive: true});
  element.addEventListener("touchend", event => {
    if (!start)
      return;
    const end = event.changedTouches[0];
    const across = end.clientX - start.clientX, down = end.clientY - start.clientY;
    if (Math.abs(across) > 40 && Math.abs(across) > 2 * Math.abs(down))
      step(across < 0 ? 1 : -1);
  }, {passive: true});
}

function slideShow(show, links) {
  const picture = show.querySelector("img"), caption = show.querySelector("p");
  const number = show.querySelector("output"), play = show.querySelector("[name=play]");
  const secondsForEach = 4;
  let place = 0, timer = 0, plays = false;

  function go(to) {
    clearTimeout(timer);
    place = (to + links.length) % links.length;
    picture.src = links[place].href;
    const texts = [...links[place].closest("figure").querySelectorAll("figcaption > *")];
    caption.textContent = texts.map(text => text.textContent.trim()).filter(Boolean).join("\n");
    number.textContent = `${place + 1} / ${links.length}`;
    new Image().src = links[(place + 1) % links.length].href;
  }
  function setPlaying(on) {
    plays = on;
    play.textContent = on ? "\u23F8\uFE0E" : "\u25B6\uFE0E";
    clearTimeout(timer);
    if (on)
      timer = setTimeout(() => go(place + 1), secondsForEach * 1000);
  }
  picture.addEventListener("load", () => setPlaying(plays));
  picture.addEventListener("error", () => setPlaying(plays));

  const actions = {
    previous: () => go(place - 1),
    next: () => go(place + 1),
    play: () => setPlaying(!plays),
    close: () => show.close(),
  };
  const keys = {
    ArrowLeft: actions.previous,
    ArrowRight: actions.next,
    " ": actions.play,
    Home: () => go(0),
    End: () => go(links.length - 1),
  };
  links.forEach((link, index) => link.addEventListener("click", event => {
    if (event.ctrlKey || event.metaKey || event.shiftKey)
      return;
    event.preventDefault();
    go(index);
    show.showModal();
  }));
  show.addEventListener("click", event => {
    const action = actions[event.target.name];
    if (action)
      action();
    else if (event.target === picture)
      actions.next();
    else if (event.target === show)
      actions.close();
  });
  show.addEventListener("keydown", event => {
    const pressesButton = event.key === " " && event.target.name;
    if (!keys[event.key] || pressesButton)
      return;
    event.preventDefault();
    keys[event.key]();
  });
  show.addEventListener("close", () => {
    setPlaying(false);
    links[place].focus();
  });
  onSwipe(show, step => go(place + step));
}

function steps(page) {
  const follow = relation => {
    const link = page.querySelector(`a[rel=${relation}]`);
    if (link && link.getAttribute("href"))
      link.click();
  };
  const relations = {ArrowLeft: "prev", ArrowRight: "next", Escape: "up"};
  document.addEventListener("keydown", event => {
    if (relations[event.key] && !event.altKey && !event.ctrlKey && !event.metaKey)
      follow(relations[event.key]);
  });
  onSwipe(page, step => follow(step < 0 ? "prev" : "next"));
}

const show = document.getElementById("show");
const pictures = document.querySelectorAll("main a[href$='.JPG']");
if (show && show.showModal && pictures.length > 0)
  slideShow(show, [...pictures]);
if (document.body.classList.contains("media"))
  steps(document.body);
