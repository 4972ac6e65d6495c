/*
 * Checks the byte layout of an item's details and what they answer when they are read, replaced or
 * damaged. song() builds the sample that the tests encode, change or corrupt. Its fields are
 * written in the order they were set, as a 16-bit length, a 16-bit tag and the data, least
 * significant byte first.
 */
#include "catalog/records/itemdetails.h"
#include "core/base/results.h"
#include "support/fuzz.h"

#include <gtest/gtest.h>

namespace {
ItemDetails song()
{
    ItemDetails details;
    details.setText(ItemDetail::LensName, "Zoë 50");
    details.setNumber(ItemDetail::BeatsPerMinute, 120);
    details.setNumber(ItemDetail::Duration, 70000);
    details.setDecimal(ItemDetail::ExposureBias, -0.5f);
    details.setAudioTracks({{0x61616320, "eng", 2, 48000}});
    return details;
}
}

TEST(ItemDetails, KeepTheirSizes)
{
    const QByteArray field = song().encode();
    // 0700 0200 means 7 bytes for tag 2, as the ë takes two bytes in UTF-8. Duration takes 8
    // bytes: 70000 is 0x11170, written as 70 11 01 and five zeros.
    EXPECT_EQ(field.toHex(' '),
        (QByteArray::fromHex("0700 0200") + "Zo\xC3\xAB 50" + QByteArray::fromHex("0200 1700 7800")
            + QByteArray::fromHex("0800 0300 7011010000000000") + QByteArray::fromHex("0400 1f00 000000bf")
            + QByteArray::fromHex("1000 0600 20636161") + "eng " + QByteArray::fromHex("02000000 80bb0000"))
            .toHex(' '));
    const ItemDetails read = ItemDetails::decode(field);
    EXPECT_EQ(read.text(ItemDetail::LensName), QString::fromUtf8("Zoë 50"));
    EXPECT_EQ(read.number(ItemDetail::BeatsPerMinute), 120u);
    EXPECT_EQ(read.number(ItemDetail::Duration), 70000u);
    EXPECT_EQ(read.decimal(ItemDetail::ExposureBias), -0.5f);
    ASSERT_EQ(read.audioTracks().size(), 1);
    EXPECT_EQ(read.audioTracks().first().language, "eng");
    EXPECT_TRUE(read.text(ItemDetail::AltText).isNull());
    EXPECT_EQ(read.number(ItemDetail::ShutterCount), 0u);
}

TEST(ItemDetails, SettingOneReplacesIt)
{
    ItemDetails details = song();
    details.setNumber(ItemDetail::Duration, 5);
    EXPECT_EQ(details.number(ItemDetail::Duration), 5u);
    EXPECT_EQ(details.encode().size(), song().encode().size());
    // An empty text removes the field.
    details.setText(ItemDetail::LensName, "");
    EXPECT_FALSE(details.has(ItemDetail::LensName));
    // The length has 16 bits, so a field holds 65535 bytes at most. Larger data is refused, but a
    // longer text is cut to fit.
    EXPECT_EQ(details.setData(ItemDetail::AnalysisCache, QByteArray(65536, 'x')), Result::BadParameter);
    EXPECT_EQ(details.setText(ItemDetail::AltText, QString(70000, 'x')), Result::Ok);
    EXPECT_EQ(details.text(ItemDetail::AltText).size(), 65535);
}

TEST(ItemDetails, ReadLanguagesThatWereStoredBackwards)
{
    // Both four-byte codes run the other way here, " gne" instead of "eng ". The size is passed
    // because the bytes contain zeros.
    EXPECT_EQ(AudioTrack::decode(QByteArray("aac  gne\2\0\0\0\0\0\0\0", 16)).language, "eng");
    const AudioTrack unknown{.channels = 1};
    EXPECT_EQ(unknown.encode().sliced(4, 4), QByteArray(4, '\0'));
    EXPECT_EQ(AudioTrack::decode(unknown.encode()).language, "");
}

TEST(ItemDetails, DamagedFieldsAreReadSafely)
{
    const QByteArray sound = song().encode();
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        ItemDetails details = ItemDetails::decode(fuzzer.damaged(sound).toByteArray());
        // The values read don't matter. Reading must get through whatever the damage left, and a
        // number must still be storable afterwards.
        for (quint16 tag = 0; tag < 50; ++tag) {
            details.text(tag);
            details.number(tag);
        }
        details.audioTracks();
        details.setNumber(ItemDetail::ShutterCount, 9);
        EXPECT_EQ(details.number(ItemDetail::ShutterCount), 9u);
    }
}
