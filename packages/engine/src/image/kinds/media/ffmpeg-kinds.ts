// Cutting, joining and mixing, which ffmpeg does on this PC.
import { hasSdColors, toBt709 } from '../../ffmpeg/bt709-colors'
import {
  addAudioArgs,
  concatArgs,
  extractAudioArgs,
  heldTrimArgs,
  lastFrameArgs,
  lastFrameFromArgs,
  mixAudioArgs,
  trimArgs,
} from '../../ffmpeg/media-args'
import { isHeldAt, lastFrameSeconds, type MediaProbe, probe } from '../../ffmpeg/probe'
import type { MediaValue } from '../../flow/flow-value'
import type { InputPort, KindDefinition, NodeKinds } from '../../flow/node-kind'
import type { RunContext } from '../../flow/run-context'
import { filesIn } from '../inputs'
import { always, first, numIn, only } from '../params'
import { makeMedia, needFfmpeg } from './make-media'
import { MEDIA_COPY } from './texts'

/**
 * Ten hours. Limits the times of a trim and the offset of an added sound, and appears in their
 * fault texts.
 */
const MAX_SECONDS = 36_000
/**
 * One hour, for the offsets and the total length of a mix.
 */
const MAX_MIX_SECONDS = 3600
/**
 * Longest list of volumes or offsets that areNumbersUpTo accepts. A list may be shorter than the
 * number of sounds, as the mix fills in the rest.
 */
const MAX_TRACKS = 16
const MAX_VOLUME = 4

/**
 * Adds what these kinds have in common: they run locally, cost nothing and may be cached. The Pick
 * type keeps callers from setting those three.
 */
const ffmpegNode = (given: Pick<KindDefinition, 'inputs' | 'output' | 'check' | 'run'>): KindDefinition => ({
  where: 'local',
  paid: false,
  cached: true,
  ...given,
})

/**
 * Ports of these kinds bear the name of their type, and firstInput relies on that: it uses one
 * word for both.
 */
const singleInput = (type: 'video' | 'audio'): InputPort => ({ type, multi: false, required: always })
const multiInput = (type: 'video' | 'audio'): InputPort => ({ type, multi: true, required: always })

/** The first file on the input port "video" or "audio". */
const firstInput = (context: RunContext, type: 'video' | 'audio'): MediaValue => {
  // An empty port gives undefined here, which becomes an error that names the missing type.
  const [value] = filesIn(context, type, type)
  if (!value) throw new Error(MEDIA_COPY.noInput(type))
  return value
}

const noParams: KindDefinition['check'] = ({ params }) => first(only(params, []))

/**
 * Parameters arrive untyped. Anything but a number counts as not given, so the callers' defaults
 * apply.
 */
const num = (value: unknown): number | undefined => (typeof value === 'number' ? value : undefined)

/**
 * A list that is not given is valid, and so is an empty one. Every item must be a number from 0 to
 * max.
 */
const areNumbersUpTo = (value: unknown, max: number): boolean =>
  value === undefined ||
  (Array.isArray(value) && value.length <= MAX_TRACKS && value.every((item) => numIn(item, 0, max)))

/** The size of the first clip whose size is known, otherwise 1280 × 720. */
const firstKnownSize = (probes: readonly MediaProbe[]): { width: number; height: number } => {
  // A size that is null or 0 in either direction is passed over.
  for (const { width, height } of probes) if (width && height) return { width, height }
  return { width: 1280, height: 720 }
}

type FfmpegKindName = 'trim' | 'concat' | 'last_frame' | 'add_audio' | 'extract_audio' | 'mix_audio'

/**
 * In each kind, check turns the parameters into a fault text or null, while run takes files from
 * the ports, builds the arguments and leaves running, verifying and storing to makeMedia. The one
 * exception is a join of fewer than two clips, which makes no file.
 */
export const FFMPEG_KINDS: NodeKinds<FfmpegKindName> = {
  trim: ffmpegNode({
    inputs: { video: singleInput('video') },
    output: 'video',
    // The order matters: end is compared with Number(start), which is meaningful only once start
    // has passed as a number. With start 3 and end 3 the third rule answers. The last rule takes 0
    // as not given, so { start: 0 } alone is refused because it would cut nothing.
    check: ({ params }) => {
      const { start = 0, end, seconds } = params
      return first(
        only(params, ['start', 'end', 'seconds']),
        () => (numIn(start, 0, MAX_SECONDS) ? null : `start must be seconds (0–${MAX_SECONDS})`),
        () => (end !== undefined && seconds !== undefined ? 'give end or seconds, not both' : null),
        () =>
          end === undefined || (numIn(end, 0, MAX_SECONDS) && end > Number(start))
            ? null
            : 'end must be seconds after start',
        () => (seconds === undefined || numIn(seconds, 0.05, MAX_SECONDS) ? null : 'seconds must be > 0'),
        () => (start || end || seconds ? null : 'give start, end or seconds'),
      )
    },
    run: async (context) => {
      const { end, seconds } = context.node.params
      const start = num(context.node.params.start) ?? 0
      // Undefined means up to the end of the clip. With start 0.6 and end 2.2 the length is 1.6;
      // with seconds, that value is used as it is.
      const length = end === undefined ? num(seconds) : Number(end) - start
      const { path } = firstInput(context, 'video')
      const ffmpeg = needFfmpeg(context)
      // The moments where the source is really cut: start 1 and end 4 give [1, 4], while seconds 1
      // alone gives [1]. A cut at 0 is left out, since the clip begins there anyway.
      const cuts = [start, ...(length === undefined ? [] : [start + length])].filter((cut) => cut > 0)
      const held = await Promise.all(cuts.map((cut) => isHeldAt(ffmpeg, path, cut, context.signal)))
      // One held frame at either cut is enough to choose the other arguments. In a recording of a
      // still screen the frame on show may have begun long before the cut, and a plain trim would
      // lose it.
      const argsFor = held.includes(true) ? heldTrimArgs : trimArgs
      const wanted = { what: '자르기(trim)', file: 'trim.mp4', type: 'video' } as const
      return makeMedia(context, wanted, argsFor(path, start, length))
    },
  }),

  concat: ffmpegNode({
    inputs: { video: multiInput('video') },
    output: 'video',
    check: noParams,
    run: async (context) => {
      // Stands before the shortcut below, so that a missing ffmpeg is reported even for a single
      // clip.
      const ffmpeg = needFfmpeg(context)
      const clips = filesIn(context, 'video', 'video')
      // One clip is passed on as the same value, neither copied nor encoded; an empty port gives
      // an empty result.
      if (clips.length < 2) return { values: clips, costUsd: 0 }
      const probes: MediaProbe[] = []
      // Probes one clip after another. The order must stay that of clips, because paths, probes
      // and colors are matched by position.
      for (const { path } of clips) probes.push(await probe(ffmpeg, path, context.signal))
      const sounding = probes.filter(({ audio }) => audio).length
      // The film has sound only if every clip has it. With two sounding clips out of three it
      // becomes silent.
      const withSound = sounding === clips.length
      const paths = clips.map(({ path }) => path)
      const wanted = { what: '잇기(concat)', file: 'concat.mp4', type: 'video' } as const
      // Clips of different phones can have different colour spaces. Convert all of them if they differ.
      const differ = new Set(probes.map((one) => `${one.hdr} ${hasSdColors(one)}`)).size > 1
      // An empty list means no conversion. Otherwise there is one entry for each clip, in the same
      // order as the paths.
      const colors = differ ? probes.map(toBt709) : []
      const made = await makeMedia(
        context,
        wanted,
        concatArgs(paths, firstKnownSize(probes), withSound, colors),
      )
      // Spreading false adds nothing, so the note exists only where some clips had sound and
      // others did not.
      return { ...made, ...(sounding > 0 && !withSound && { note: MEDIA_COPY.soundLost }) }
    },
  }),

  last_frame: ffmpegNode({
    inputs: { video: singleInput('video') },
    output: 'image',
    check: noParams,
    run: async (context) => {
      const { path } = firstInput(context, 'video')
      const { signal } = context
      const ffmpeg = needFfmpeg(context)
      const wanted = { what: '마지막 장면(last_frame)', file: 'last.png', type: 'image' } as const
      /** Slower: reads the whole clip to find its last frame. */
      const readToLastFrame = async () => {
        // Finds the time of the last frame first, then takes the picture from there. This serves
        // both as the direct way for clips without a stated length and as the second attempt; if
        // it fails too, its error is the one reported.
        const seconds = await lastFrameSeconds(ffmpeg, path, signal)
        return makeMedia(context, wanted, lastFrameFromArgs(path, seconds))
      }
      // Browser recordings do not state their length.
      if ((await probe(ffmpeg, path, signal)).seconds === null) return readToLastFrame()
      // This fails when the sound is longer than the picture, or when the last frame is shown for long.
      return makeMedia(context, wanted, lastFrameArgs(path)).catch(readToLastFrame)
    },
  }),

  add_audio: ffmpegNode({
    inputs: { video: singleInput('video'), audio: singleInput('audio') },
    output: 'video',
    // Both parameters may be left out. An explicit 0 is valid for each: no delay, or no sound.
    check: ({ params }) =>
      first(
        only(params, ['offset', 'volume']),
        () =>
          params.offset === undefined || numIn(params.offset, 0, MAX_SECONDS)
            ? null
            : `offset must be seconds (0–${MAX_SECONDS})`,
        () =>
          params.volume === undefined || numIn(params.volume, 0, MAX_VOLUME)
            ? null
            : `volume must be 0–${MAX_VOLUME} (1 = as is)`,
      ),
    run: async (context) => {
      const { offset, volume } = context.node.params
      // The video is looked up first, so its absence is reported before that of the sound.
      const [video, audio] = [firstInput(context, 'video'), firstInput(context, 'audio')]
      const wanted = { what: '소리 넣기(add_audio)', file: 'with-audio.mp4', type: 'video' } as const
      // With false the picture is copied, which is quick and loses nothing; with true it is
      // encoded. Any failure of the first attempt leads to the second, so the user sees the second
      // one's error.
      const add = (reencode: boolean) => {
        const how = { offset: num(offset), volume: num(volume), reencode }
        return makeMedia(context, wanted, addAudioArgs(video.path, audio.path, how))
      }
      // Copying the picture fails if an MP4 file cannot hold its codec. Then encode it again.
      return add(false).catch(() => add(true))
    },
  }),

  extract_audio: ffmpegNode({
    inputs: { video: singleInput('video') },
    output: 'audio',
    check: noParams,
    run: async (context) => {
      const { path } = firstInput(context, 'video')
      // Looks for a sound track first, so that a silent clip gets a clear message instead of a
      // failure from ffmpeg.
      const { audio } = await probe(needFfmpeg(context), path, context.signal)
      if (!audio) throw new Error(MEDIA_COPY.noSound)
      const wanted = { what: '소리 꺼내기(extract_audio)', file: 'sound.m4a', type: 'audio' } as const
      return makeMedia(context, wanted, extractAudioArgs(path))
    },
  }),

  mix_audio: ffmpegNode({
    inputs: { audio: multiInput('audio') },
    output: 'audio',
    // Each list is checked for its values and its length of at most 16, not against the number of
    // sounds that arrive.
    check: ({ params }) =>
      first(
        only(params, ['volumes', 'offsets', 'seconds']),
        () =>
          areNumbersUpTo(params.volumes, MAX_VOLUME)
            ? null
            : `volumes must be a list of numbers 0–${MAX_VOLUME} (1 = as it is), one per audio edge in edge order`,
        () =>
          areNumbersUpTo(params.offsets, MAX_MIX_SECONDS)
            ? null
            : `offsets must be a list of seconds 0–${MAX_MIX_SECONDS}, one per audio edge in edge order`,
        () =>
          params.seconds === undefined || numIn(params.seconds, 0.1, MAX_MIX_SECONDS)
            ? null
            : `seconds must be 0.1–${MAX_MIX_SECONDS}`,
      ),
    run: async (context) => {
      const { volumes, offsets, seconds } = context.node.params
      // Gives undefined if there is no list or if it is too short for this track.
      const entry = (list: unknown, i: number) => (Array.isArray(list) ? num(list[i]) : undefined)
      // The index is the edge order, since filesIn keeps it. Volumes [0.5] with three sounds give
      // 0.5, 1 and 1. A volume of 0 stays 0, because ?? replaces only null and undefined.
      const tracks = filesIn(context, 'audio', 'audio').map(({ path }, i) => ({
        path,
        volume: entry(volumes, i) ?? 1,
        offset: entry(offsets, i) ?? 0,
      }))
      const wanted = { what: '소리 섞기(mix_audio)', file: 'mix.m4a', type: 'audio' } as const
      // Without seconds, undefined is passed on and mixAudioArgs settles the length.
      return makeMedia(context, wanted, mixAudioArgs(tracks, num(seconds)))
    },
  }),
}
