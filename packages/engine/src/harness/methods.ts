/*
 * Maps the harness's remote methods to the harness, the project store and the lessons. Most
 * handlers only pass the call on. Those that change a setting or drop a lesson also emit
 * `harness.changed`.
 */
import type { HarnessMethods, Outcome } from '@pelmoria/contract'
import { type Clock, type Emit, type Handlers, localDate } from '../core'
import { dropLesson, LESSON_STATUS, listLessons } from '../lessons'
import type { ProjectStore } from '../projects'
import type { Harness } from './harness'
import type { FindClaude } from './upkeep-deps'

interface HarnessMethodDeps {
  harness: Harness
  claude: FindClaude
  projects: Pick<ProjectStore, 'list' | 'find'>
  clock: Clock
  emit: Emit
  /** Stores the Gemini key for the whole application. */
  saveGeminiKey(key: string): Promise<Outcome>
  /**
   * Setting and clearing the key go through these two functions, not through `harness.gemini`.
   */
  clearGeminiKey(): Promise<Outcome>
}

export const harnessMethods = ({
  harness,
  claude,
  projects,
  clock,
  emit,
  saveGeminiKey,
  clearGeminiKey,
}: HarnessMethodDeps): Handlers<HarnessMethods> => ({
  'harness.status': () => harness.status(projects.list()),
  'harness.setEnabled': ({ enabled }) => {
    // `setEnabled` only stores and logs the choice, so the event has to be sent here, after the
    // new value can be read.
    harness.setEnabled(enabled)
    emit({ type: 'harness.changed' })
    return { ok: true }
  },
  'harness.setExperience': ({ enabled }) => {
    harness.setExperience(enabled)
    emit({ type: 'harness.changed' })
    return { ok: true }
  },
  'harness.install': () => harness.graphify.installGraphify(),
  'harness.installTerminal': () => harness.terminal.installTerminal(claude),
  'harness.setGeminiKey': ({ key }) => saveGeminiKey(key),
  'harness.clearGeminiKey': () => clearGeminiKey(),
  'harness.buildGraph': ({ projectId }) => {
    // The answer does not wait for the graph, so `ok` does not mean that it was built.
    const { id, dir } = projects.find(projectId)
    harness.graphs.buildGraph(id, dir)
    return { ok: true }
  },
  'harness.lessons': async ({ projectId }) => ({ lessons: await listLessons(projects.find(projectId).dir) }),
  'harness.dropLesson': ({ projectId, name }) => {
    // The dropped status carries the local date of the injected clock. When nothing was dropped,
    // no event is sent and the caller gets `ok: false`.
    const ok = dropLesson(projects.find(projectId).dir, name, LESSON_STATUS.dropped(localDate(clock.now())))
    if (ok) emit({ type: 'harness.changed' })
    return { ok }
  },
})
