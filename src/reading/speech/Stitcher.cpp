/*
 * Joins the runs of a sentence: `stitch` brings each sound to the given rate through `convert`,
 * shifts the word times by the length of the runs before and has the sounds concatenated.
 */
#include "reading/speech/Stitcher.h"

#include <algorithm>

#include "foundation/Log.h"
#include "reading/speech/AppleVoice.h"

std::optional<int> Stitcher::commonFormat(const std::vector<AudioRun>& runs)
{
    if (runs.empty())
        return std::nullopt;
    int highest = 0;
    for (const AudioRun& run : runs)
        highest = std::max(highest, run.sound.sampleRate);
    return highest;
}

std::optional<platform::Sound> Stitcher::convert(platform::Sound sound, int sampleRate)
{
    if (sound.sampleRate <= 0 || sampleRate <= 0) {
        Log::write(QString("stitcher: conversion failed — from %1 to %2 Hz").arg(sound.sampleRate).arg(sampleRate));
        return std::nullopt;
    }
    return sound.sampleRate == sampleRate ? std::move(sound) : platform::resampled(sound, sampleRate);
}

std::optional<AudioRun> Stitcher::stitch(std::vector<AudioRun> runs, int sampleRate)
{
    double elapsed = 0;
    std::vector<Word> words;
    std::vector<platform::Sound> sounds;
    for (AudioRun& run : runs) {
        auto converted = convert(std::move(run.sound), sampleRate);
        if (!converted)
            continue;
        // After 1.5 seconds of earlier runs, a word from 0.2 to 0.6 is moved to 1.7 to 2.1.
        for (const Word& word : run.words)
            words.push_back({ word.range, word.start + elapsed, word.end + elapsed });
        // Added only after the run's own words are shifted. A run left out above adds neither
        // words nor time, so the later words still fit the joined sound.
        elapsed += converted->seconds();
        sounds.push_back(std::move(*converted));
    }
    auto joined = AppleVoice::concatenate(std::move(sounds));
    if (!joined)
        return std::nullopt;
    return AudioRun { std::move(*joined), std::move(words) };
}
