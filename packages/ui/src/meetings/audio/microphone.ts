import workletUrl from './block-worklet.js?url&no-inline'
import type { TabSound } from './tab-sound'

const MIX_GAIN = 0.8

export interface Capture {
  sampleRate: number
  stop(): void
}

interface CaptureOptions {
  /** The sound of the Meet call, mixed into the microphone's and stopped with it. */
  extra: TabSound | null
  /** `at` is the time of day at which the block was full. */
  onSamples(samples: Float32Array, sampleRate: number, at: number): void
  onLost(): void
  onExtraEnded(): void
}

/**
 * Opens the microphone and delivers its sound as mono blocks. Rejects with the browser's media error, after releasing
 * everything.
 */
export const openMicrophoneCapture = async (options: CaptureOptions): Promise<Capture> => {
  const { extra, onSamples, onLost, onExtraEnded } = options
  const live = new AbortController()
  let stream: MediaStream | undefined
  let context: AudioContext | undefined
  const stop = () => {
    if (live.signal.aborted) return
    live.abort()
    extra?.stop()
    for (const track of stream?.getTracks() ?? []) track.stop()
    if (context?.state !== 'closed') void context?.close()
  }

  try {
    stream = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } })
    context = new AudioContext()
    keepRunning(context, live.signal)
    await context.audioWorklet.addModule(workletUrl)

    const { sampleRate } = context
    const blocks = new AudioWorkletNode(context, 'blocks', {
      channelCount: 1,
      channelCountMode: 'explicit',
      outputChannelCount: [1],
    })
    const mix = new GainNode(context, { gain: extra ? MIX_GAIN : 1 })
    context.createMediaStreamSource(stream).connect(mix).connect(blocks).connect(context.destination)
    extra?.playInto(mix, onExtraEnded)

    blocks.port.addEventListener('message', ({ data }) => onSamples(data.samples, sampleRate, data.at), {
      signal: live.signal,
    })
    blocks.port.start()
    stream.getAudioTracks()[0]?.addEventListener('ended', onLost, { signal: live.signal })
    return { sampleRate, stop }
  } catch (error) {
    stop()
    throw error
  }
}

/** A phone call or another app suspends the audio context, and not every browser resumes it by itself. */
const keepRunning = (context: AudioContext, signal: AbortSignal) => {
  const resume = () => {
    // Not awaited: the promise can stay open for seconds while the context already runs.
    if (context.state !== 'running') context.resume().catch(() => {}) // the context was closed meanwhile
  }
  resume()
  context.addEventListener('statechange', resume, { signal })
  document.addEventListener('visibilitychange', resume, { signal })
}
