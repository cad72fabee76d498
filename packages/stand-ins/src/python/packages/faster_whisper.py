"""Stands in for the transcription package: one word for every full or partial second that holds sound."""

import array
import cmath
import os
import wave
from types import SimpleNamespace

RATE = 16000
WORDS = {400: " 가", 2000: " 나"}
# The number of samples to test at the start of every twentieth of a second. It contains whole periods of both tones.
GLIMPSE = 40
STEP = RATE // 20
LOUD = 0.03 * 32767 * GLIMPSE / 2
PROBES = {hz: [cmath.exp(2j * cmath.pi * hz * n / RATE) for n in range(GLIMPSE)] for hz in WORDS}


def word_in(samples, second):
    """Where both tones sound, the high one has the word."""
    for hz in (2000, 400):
        heard = [
            at / RATE + second
            for at in range(0, len(samples) - GLIMPSE + 1, STEP)
            if abs(sum(s * p for s, p in zip(samples[at : at + GLIMPSE], PROBES[hz]))) > LOUD
        ]
        if heard:
            return SimpleNamespace(start=heard[0], end=heard[-1] + STEP / RATE, word=WORDS[hz])


def segments_of(wav, with_words):
    with wav:
        for second in range(-(-wav.getnframes() // RATE)):
            word = word_in(array.array("h", wav.readframes(RATE)), second)
            if word:
                words = [word] if with_words else None
                yield SimpleNamespace(start=word.start, end=word.end, text=word.word, words=words)


class WhisperModel:
    def __init__(self, folder, device, compute_type, cpu_threads):
        if not os.path.isfile(os.path.join(folder, "model.bin")):
            raise RuntimeError("Unable to open file 'model.bin'")

    def transcribe(self, audio, language, beam_size, vad_filter, condition_on_previous_text, word_timestamps):
        wav = wave.open(audio, "rb")
        return segments_of(wav, word_timestamps), SimpleNamespace(duration=wav.getnframes() / RATE)
