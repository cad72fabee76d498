/*
 * Joins live transcription and questions for all meetings. A recording has a lane in the map from
 * `begin` until the lane reports that it has finished. Heard lines are appended to the meeting's
 * folder and sent as events, and views and questions read them from that folder, so the transcript
 * outlives its lane.
 */
import type { MeetingLiveView } from '@pelmoria/contract'
import { appendLine, readLines } from './live-files'
import { type LaneDeps, LiveLane } from './live-lane'
import { createQuestions, type QuestionDeps } from './questions'

export type MeetingLiveDeps = QuestionDeps & Pick<LaneDeps, 'startWorker' | 'modelReady'>
export type MeetingLive = ReturnType<typeof createMeetingLive>

/** A rough transcript while a meeting is recorded, and questions about it. */
export const createMeetingLive = (deps: MeetingLiveDeps) => {
  const { dirOf, emit, log, startWorker, modelReady } = deps
  const lanes = new Map<string, LiveLane>()
  const questions = createQuestions(deps)

  return {
    begin(id: string): Promise<void> {
      const lane: LiveLane = new LiveLane({
        startWorker,
        modelReady,
        stateChanged: (state) => emit({ type: 'meeting.live', meetingId: id, state, lines: [] }),
        heard(line, state) {
          // Stored before it is announced, so a view requested on the event can already include
          // the line.
          appendLine(dirOf(id), line)
          emit({ type: 'meeting.live', meetingId: id, state, lines: [line] })
        },
        finished: () => lanes.delete(id),
        log: (kind, detail) => log(kind, { id, ...detail }),
      })
      // Entered before `begin` waits for the models, so that `end` and `stop` reach a lane that is
      // still starting.
      lanes.set(id, lane)
      return lane.begin()
    },
    push: (id: string, samples: Float32Array, sampleRate: number): void =>
      lanes.get(id)?.push(samples, sampleRate),
    end: (id: string): void => lanes.get(id)?.end(),
    view: (id: string): MeetingLiveView => ({
      meetingId: id,
      state: lanes.get(id)?.state ?? 'off',
      lines: readLines(dirOf(id)),
      asks: questions.list(id),
    }),
    ask: questions.ask,
    async stop(): Promise<void> {
      await Promise.all([...lanes.values()].map((lane) => lane.abort()))
    },
  }
}
