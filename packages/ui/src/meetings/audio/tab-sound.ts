import type { ShellMeetingTab } from '@pelmoria/contract'

/** Playback delay, since blocks arrive at uneven intervals. */
const LEAD_SEC = 0.25

/** The sound of the Google Meet call in the embedded browser. */
export interface TabSound {
  playInto(target: AudioNode, onEnded: () => void): void
  stop(): void
}

/** Null when there is no call, or its sound cannot be captured. */
export const openMeetTabAudio = async (meetingTab: ShellMeetingTab): Promise<TabSound | null> => {
  const start = async () => (await meetingTab.arm()) && meetingTab.start()
  if (!(await start().catch(() => false))) return null

  let player: { target: AudioNode; onEnded: () => void } | undefined
  let ended = false
  let nextAt = 0
  const unsubscribe = meetingTab.onSound((block) => {
    if (!block) {
      ended = true
      player?.onEnded()
    } else if (player) {
      const { context } = player.target
      const { samples, sampleRate } = block
      const buffer = new AudioBuffer({ length: samples.length, sampleRate })
      buffer.getChannelData(0).set(samples)
      const source = new AudioBufferSourceNode(context, { buffer })
      source.connect(player.target)
      if (nextAt <= context.currentTime) nextAt = context.currentTime + LEAD_SEC
      source.start(nextAt)
      nextAt += buffer.duration
    }
  })
  return {
    playInto(target, onEnded) {
      player = { target, onEnded }
      if (ended) onEnded()
    },
    stop() {
      unsubscribe()
      meetingTab.stop()
    },
  }
}
