import { frameOf, secondsOf, type Timeline } from '@pelmoria/contract'
import { useEffect, useSyncExternalStore } from 'react'
import { PageStore } from '../../kit'
import { totalOf } from '../edit/clips'

/** The interval at which the play head moves while the window is hidden. */
const UNSEEN_MS = 100

interface PlayheadState {
  /** In seconds. */
  time: number
  playing: boolean
}

/** The current time in the timeline. It changes with every animation frame, so few components subscribe to it. */
export class Playhead extends PageStore<PlayheadState> {
  constructor(private readonly timeline: () => Timeline | null) {
    super({ time: 0, playing: false })
  }

  /** The timeline's duration in seconds. */
  get length(): number {
    const timeline = this.timeline()
    return timeline ? totalOf(timeline) : 0
  }

  get fps(): number {
    return this.timeline()?.fps ?? 30
  }

  seek = (seconds: number): void => this.set({ time: Math.min(Math.max(0, seconds), this.length) })

  /** Pauses, and jumps to a time. */
  goTo = (seconds: number): void => {
    this.pause()
    this.seek(seconds)
  }

  step = (frames: number): void => {
    const { fps } = this
    this.goTo(secondsOf(frameOf(this.state.time, fps) + frames, fps))
  }

  play = (): void => this.set({ playing: true })
  pause = (): void => this.set({ playing: false })
  toggle = (): void => this.set({ playing: !this.state.playing })

  /** Moves on while playing. `seconds` is the time since the last call. */
  advance = (seconds: number): void => {
    if (!this.state.playing) return
    const time = this.state.time + seconds
    const { length } = this
    this.set(time < length ? { time } : { time: length, playing: false })
  }
}

export const useTime = (playhead: Playhead): number => {
  const read = () => playhead.state.time
  return useSyncExternalStore(playhead.subscribe, read, read)
}

export const usePlaying = (playhead: Playhead): boolean => {
  const read = () => playhead.state.playing
  return useSyncExternalStore(playhead.subscribe, read, read)
}

/** Moves the play head while it plays. */
export const useAdvancePlayhead = (playhead: Playhead): void => {
  const playing = usePlaying(playhead)
  useEffect(() => {
    if (!playing) return
    let last = performance.now()
    const advance = () => {
      const now = performance.now()
      playhead.advance((now - last) / 1000)
      last = now
    }
    const frame = () => {
      advance()
      request = requestAnimationFrame(frame)
    }
    let request = requestAnimationFrame(frame)
    // A minimised window draws no frames but still plays sound: without this timer, a clip would play on beyond its
    // end.
    const timer = setInterval(advance, UNSEEN_MS)
    return () => {
      cancelAnimationFrame(request)
      clearInterval(timer)
    }
  }, [playhead, playing])
}
