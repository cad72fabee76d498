"""Speech to text for meetings: one JSON request on each input line, JSON answers on the output.

    meeting_stt.py --model FOLDER --threads N    loads the model, says "ready", answers until the input ends
    meeting_stt.py --probe                       says "ready" if the libraries load

It runs in isolated mode (-I). That hides this file's folder, so it must stay one file, and it ignores
PYTHONIOENCODING, so requests are read as UTF-8 bytes and answers are written in ASCII.
"""

import argparse
import array
import base64
import io
import json
import os
import sys
import wave

SAMPLE_RATE = 16000

# Before it listens, the model needs half a megabyte of memory for each second of sound: four gigabytes for two hours.
PART = 600 * SAMPLE_RATE
# A part ends in the quietest half second of its last half minute.
LAST = 30 * SAMPLE_RATE
PAUSE = SAMPLE_RATE // 2

# Whatever a library prints goes to the error output, and never into the middle of an answer.
answers = os.fdopen(os.dup(1), "wb")
os.dup2(2, 1)


def send(**answer):
    try:
        answers.write(json.dumps(answer).encode("ascii") + b"\n")
        answers.flush()
    except OSError:
        os._exit(0)  # The application is gone.


def wav_of(pcm):
    file = io.BytesIO()
    with wave.open(file, "wb") as wav:
        wav.setnchannels(1)
        wav.setsampwidth(2)
        wav.setframerate(SAMPLE_RATE)
        wav.writeframes(pcm)
    file.seek(0)
    return file


def parts_of(wav):
    """The samples of an open file in parts, each with the second at which it starts."""
    start = 0
    held = array.array("h")
    while True:
        held.frombytes(wav.readframes(PART - len(held)))
        if len(held) < PART:
            break
        pauses = range(PART - LAST, PART, PAUSE)
        quietest = min(pauses, key=lambda at: max(held[at : at + PAUSE]) - min(held[at : at + PAUSE]))
        end = quietest + PAUSE // 2
        yield start / SAMPLE_RATE, held[:end].tobytes()
        start += end
        held = held[end:]
    if held:
        yield start / SAMPLE_RATE, held.tobytes()


def transcribe(model, request):
    if "wav" not in request:
        pcm = base64.b64decode(request["pcm"])
        return transcribe_parts(model, request, [(0, pcm)] if pcm else [], len(pcm) / 2 / SAMPLE_RATE)
    with wave.open(request["wav"], "rb") as wav:
        return transcribe_parts(model, request, parts_of(wav), wav.getnframes() / SAMPLE_RATE)


def transcribe_parts(model, request, parts, total):
    result = []
    for start, pcm in parts:

        def at(seconds):
            return round(request["offset"] + start + float(seconds), 3)

        segments, _ = model.transcribe(
            wav_of(pcm),
            language=request["language"],
            beam_size=request["beam"],
            vad_filter=request["vad"],
            condition_on_previous_text=request["condition"],
            word_timestamps=request["words"],
        )
        for segment in segments:  # The model works while this is iterated.
            entry = {"start": at(segment.start), "end": at(segment.end), "text": segment.text.strip()}
            if request["words"]:
                entry["words"] = [[at(word.start), at(word.end), word.word] for word in segment.words or []]
            result.append(entry)
            send(type="progress", id=request["id"], sec=start + float(segment.end), total=total)
    return result


def serve(model):
    send(type="ready")
    for line in sys.stdin.buffer:
        request_id = None
        try:
            request = json.loads(line.decode("utf-8"))
            request_id = request["id"]
            send(type="result", id=request_id, segments=transcribe(model, request))
        except Exception as error:
            send(type="error", id=request_id, error=f"{type(error).__name__}: {error}")


def main():
    parser = argparse.ArgumentParser()
    mode = parser.add_mutually_exclusive_group(required=True)
    mode.add_argument("--model")
    mode.add_argument("--probe", action="store_true")
    parser.add_argument("--threads", type=int, default=0)
    options = parser.parse_args()

    from faster_whisper import WhisperModel

    if options.probe:
        send(type="ready")
    else:
        serve(WhisperModel(options.model, device="cpu", compute_type="int8", cpu_threads=options.threads))


if __name__ == "__main__":
    main()
