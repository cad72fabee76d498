import type { EngineClient, EngineEvent, MeetingView } from '@pelmoria/contract'
import { onTestFinished, vi } from 'vitest'
import { followMeetings } from '../src/meetings/recorder/follow-meetings'
import { recorderStore, START_STATE } from '../src/meetings/recorder/store'

export const meetingView = (more?: Partial<MeetingView>) =>
  ({
    id: 'm',
    status: 'recorded',
    error: null,
    hasAudio: true,
    startedAt: 0,
    durationSec: 5,
    ...more,
  }) as MeetingView

/** Lets everything run that promises have queued. */
export const flushPromises = () => new Promise((resolve) => setTimeout(resolve))

type Params = { pcm?: Uint8Array; pcm16?: string; seq?: number }

/** An engine for the page's recorder. `answers` has a function for each method, by its name without "meeting.". */
export const scriptedEngine = async (answers: Record<string, (params: Params) => unknown> = {}) => {
  const listeners = new Set<(event: EngineEvent) => void>()
  const calls: [string, Params][] = []
  const usual: typeof answers = {
    list: () => ({ meetings: [] }),
    start: () => ({ meetingId: 'm' }),
    stop: () => ({ meeting: meetingView() }),
  }
  const client = {
    call: async (method: string, params: Params) => {
      const name = method.replace('meeting.', '')
      calls.push([name, params])
      return (answers[name] ?? usual[name])?.(params)
    },
    onEvent: (listener: (event: EngineEvent) => void) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  } as unknown as EngineClient
  const unmount = followMeetings(client)
  onTestFinished(() => {
    unmount()
    recorderStore.patch(START_STATE)
  })
  await flushPromises()
  calls.length = 0
  return {
    client,
    unmount,
    methods: () => calls.map(([name]) => name),
    pieces: () => calls.filter(([name]) => name === 'appendAudio').map(([, params]) => params),
    change: (more: Partial<MeetingView>) => {
      for (const listener of listeners) listener({ type: 'meeting.changed', meeting: meetingView(more) })
    },
  }
}

/** Replaces the browser's audio interfaces by ones that the test controls. */
export const scriptedMicrophone = (rate = 48_000) => {
  let track = new EventTarget()
  let port = new EventTarget()
  const microphone = {
    open: 0,
    refusal: undefined as string | undefined,
    speak: (seconds: number) =>
      context?.state === 'running' &&
      port.dispatchEvent(
        new MessageEvent('message', { data: { samples: new Float32Array(seconds * rate), at: Date.now() } }),
      ),
    /** A phone call interrupts the audio until `endCall`. */
    takeCall() {
      document.hidden = true
      if (context) context.state = 'interrupted'
      context?.dispatchEvent(new Event('statechange'))
    },
    endCall() {
      document.hidden = false
      document.dispatchEvent(new Event('visibilitychange'))
    },
    unplug: () => track.dispatchEvent(new Event('ended')),
    plugIn: () => mediaDevices.dispatchEvent(new Event('devicechange')),
  }
  const document = Object.assign(new EventTarget(), { hidden: false })
  let context: Context | undefined
  class Context extends EventTarget {
    state = 'suspended'
    sampleRate = rate
    audioWorklet = { addModule: async () => {} }
    close = async () => {}
    createMediaStreamSource = () => new Node()
    constructor() {
      super()
      context = this
    }
    async resume() {
      if (!document.hidden) this.state = 'running'
    }
  }
  class Node {
    connect = (next: unknown) => next
  }
  const getUserMedia = async () => {
    if (microphone.refusal) throw new DOMException('', microphone.refusal)
    microphone.open++
    const tracks = [Object.assign(new EventTarget(), { stop: () => microphone.open-- })] as const
    track = tracks[0]
    port = Object.assign(new EventTarget(), { start() {} })
    return { getTracks: () => tracks, getAudioTracks: () => tracks }
  }
  const mediaDevices = Object.assign(new EventTarget(), { getUserMedia })
  const globals = {
    document,
    navigator: { mediaDevices },
    GainNode: Node,
    AudioWorkletNode: class extends Node {
      port = port
    },
    AudioContext: Context,
  }
  for (const [name, value] of Object.entries(globals)) vi.stubGlobal(name, value)
  onTestFinished(() => void vi.unstubAllGlobals())
  return microphone
}
