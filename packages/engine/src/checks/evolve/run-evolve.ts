import { localDate, wakeDrive } from '../../core'
import {
  closeLessons,
  LESSON_STATUS,
  lastSignature,
  pendingLessons,
  saveSignature,
  signature,
} from '../../lessons'
import type { CheckContext, CheckProject } from '../check-definition'
import { apply, applyNow } from './apply'
import { cardSummary } from './describe'
import { isCode } from './file-classes'
import { prompt } from './prompt'
import { MIN_LESSONS, type Proposal, parseDraft, proposals } from './proposals'
import { EVOLVE_COPY as COPY } from './texts'
import { anyTracked } from './tracked-lessons'

const keyOf = (dir: string, lesson: string) => `${dir}\n${lesson}`

/** Writes the change, with `ask` only after the person has approved its card. */
const applyProposal = async (
  context: CheckContext,
  onCard: Set<string>,
  { name, dir }: CheckProject,
  proposal: Proposal,
  ask: boolean,
): Promise<void> => {
  const { input } = proposal
  const today = localDate(context.now)
  const writeAndReport = (write: () => ReturnType<typeof apply> & { note?: string }) => {
    const result = orRefusal(write)
    if (result.ok) {
      // Post this first, so that the person learns of the change even if updating the lessons fails.
      context.post(result.note ?? COPY.written(name, result.file))
      closeLessons(dir, input.lessons, LESSON_STATUS.applied(today, result.file))
    } else {
      saveSignature(dir, null) // the next run then asks the AI again
      context.post(COPY.failed(name, result.why))
    }
  }
  if (!ask) return writeAndReport(() => applyNow(dir, name, proposal))

  const keys = input.lessons.map((lesson) => keyOf(dir, lesson))
  for (const key of keys) onCard.add(key)
  try {
    const answer = await context.propose({ summary: cardSummary(dir, name, proposal), input })
    if (answer.approved) writeAndReport(() => apply(dir, answer.input))
    else if (answer.declined) closeLessons(dir, input.lessons, LESSON_STATUS.declined(today))
  } finally {
    for (const key of keys) onCard.delete(key)
  }
}

/** Treats an error of the file system like any other refusal. */
const orRefusal = <Result>(write: () => Result): Result | { ok: false; why: string } => {
  try {
    return write()
  } catch (error) {
    return { ok: false, why: (error as Error).message }
  }
}

const evolveProject = async (
  context: CheckContext,
  onCard: Set<string>,
  project: CheckProject,
): Promise<void> => {
  const { name, dir } = project
  const lessons = (await pendingLessons(dir)).filter((lesson) => !onCard.has(keyOf(dir, lesson.name)))
  // The AI is asked only once about the same lessons.
  if (lessons.length < MIN_LESSONS || signature(lessons) === lastSignature(dir)) return
  const answer = await context.ask(prompt(dir, lessons), { cwd: dir })
  saveSignature(dir, signature(lessons))
  // A lesson tracked by git may come from somebody else, and can influence every proposed change, not only those that
  // name it.
  const foreign = await anyTracked(dir, lessons)
  for (const proposal of proposals(dir, parseDraft(answer), lessons)) {
    const ask = foreign || isCode(proposal.input.file)
    const done = applyProposal(context, onCard, project, proposal, ask).catch(({ message }: Error) =>
      context.post(COPY.failed(name, message)),
    )
    if (!ask) await done
  }
}

/** Runs the check once. `onCard` has the lessons whose proposals still wait on a card, also those of earlier runs. */
export const runEvolve = async (context: CheckContext, onCard: Set<string>): Promise<void> => {
  const failures: string[] = []
  for (const project of context.projects()) {
    if (!(await wakeDrive(project.dir))) continue
    await evolveProject(context, onCard, project).catch(({ message }: Error) =>
      failures.push(`${project.name}: ${message}`),
    )
  }
  if (failures.length > 0) throw new Error(failures.join(' · '))
}
