/*
 * Takes one check from its stored start to its stored end. The check works through a context
 * object, whose functions lead back to the store, the assistant's conversation and the approvals.
 * Cards of a briefing check are gathered in memory and saved when the run ends, while cards of
 * other checks are posted at once. An error thrown by the check is caught here and does not reach
 * the caller.
 */
import { CHECK_TOOL_PREFIX } from '@pelmoria/contract'
import type { CheckContext, CheckDefinition } from '../check-definition'
import { CHECK_COPY } from '../texts'
import type { CheckStore, CheckTrigger } from './check-store'
import type { RunnerDeps } from './runner-deps'

interface ExecuteDeps extends RunnerDeps {
  store: CheckStore
  ask(prompt: string, cwd: string): Promise<string>
  /** When true, the run must not write anything more, since the database is about to close. */
  stopped(): boolean
}

/** Runs a check once and records its start, its cards and its end. */
export const executeCheck = async (
  check: CheckDefinition,
  trigger: CheckTrigger,
  deps: ExecuteDeps,
): Promise<void> => {
  const { store, clock, log, emit, stopped } = deps
  const { id } = check
  const now = clock.now()
  const runId = store.begin(id, trigger, now)
  log('check.run', null, { id, runId, trigger })
  emit({ type: 'checks.changed' })

  const held: string[] = []
  // Counts held cards too: two posts from a briefing check give 2 here and 2 in `held`, from
  // another check 2 and 0.
  let cards = 0
  const context: CheckContext = {
    now,
    ask: (prompt, options) => deps.ask(prompt, options?.cwd ?? deps.zunDir),
    post: (text) => {
      if (stopped()) return
      cards++
      if (check.briefing) held.push(text)
      else postCard(check, text, deps)
    },
    propose: (proposal) => propose(id, proposal, deps),
    projects: () => deps.projects?.() ?? [],
    remembered: (key) => store.remembered(id, key),
    remember: (key) => {
      // After the stop no cards are posted, so their keys must not count as reported.
      if (!stopped()) store.remember(id, key)
    },
    ...(deps.foldersInUse && { foldersInUse: deps.foldersInUse }),
    ...(check.app === 'tax' && deps.tax && { tax: deps.tax }),
  }

  try {
    if (check.run) await check.run(context)
    else context.post(await context.ask(check.prompt ?? ''))
    // The row then stays 'running', and `interruptLeftovers` can later mark it as interrupted.
    if (stopped()) return
    store.end(runId, 'done', clock.now(), { held })
    log('check.done', null, { id, runId, cards, held: held.length })
  } catch (failure) {
    if (stopped()) return
    const error = failure instanceof Error ? failure.message : String(failure)
    // Cards held before the error are stored as well, so the briefing can still deliver them.
    store.end(runId, 'failed', clock.now(), { error, held })
    log('check.failed', null, { id, runId, error })
    // A check that has already posted or held a card gets no failure card. Otherwise the failure
    // is posted at once, even for a briefing check.
    if (cards === 0) postCard(check, CHECK_COPY.failed(check.title, error), deps)
  }
}

const postCard = ({ id, title }: CheckDefinition, text: string, { zun, log, emit }: ExecuteDeps): void => {
  const message = zun.post('assistant', text, { kind: 'check', check: { id, title } })
  log('check.posted', null, { id, chars: text.length })
  emit({ type: 'check.posted', checkId: id, message })
}

const propose = async (
  id: string,
  { summary, input }: Parameters<CheckContext['propose']>[0],
  { approvals, zun, log, emit, stopped }: ExecuteDeps,
): ReturnType<CheckContext['propose']> => {
  // Neither approved nor declined, so that the check does not take the stop for a refusal by the
  // person.
  if (stopped()) return { approved: false, declined: false, input }
  const approval = approvals.create(zun.key, CHECK_TOOL_PREFIX + id, summary, input)
  log('check.proposed', null, { id, approvalId: approval.id })
  emit({ type: 'approval.requested', approval })
  zun.refreshView()
  const { status, input: decided } = await approvals.waitFor(approval.id)
  if (!stopped()) zun.refreshView()
  return {
    approved: status === 'approved' || status === 'edited',
    declined: status === 'declined',
    input: decided,
  }
}
