import { randomUUID } from 'node:crypto'
import type { ConversationKind, EngineEvent, SideItem } from '@pelmoria/contract'
import type { AskedAside, SideAnswer } from '../agent-jobs'
import { type Clock, cut, type Emit, type Log } from '../core'
import { SIDE_COPY } from './texts'

const SIDE_MAX_CHARS = 4000
const ITEMS_MAX = 50

/** The conversation that a question is about. */
export interface QuestionSource extends Pick<AskedAside, 'cwd' | 'accountDir' | 'codeMode'> {
  key: string
  kind: ConversationKind
  /** The agent's own id of the conversation; null before there is one. */
  providerSession: string | null
}

interface SideQuestionsDeps {
  /** Answers a question from the conversation's context. */
  ask(question: AskedAside): Promise<SideAnswer>
  clock: Clock
  emit: Emit
  log: Log
}

/** Questions that the person asks about a conversation without adding to it. They are not stored. */
export class SideQuestions {
  private readonly lists = new Map<string, SideItem[]>()

  constructor(private readonly deps: SideQuestionsDeps) {}

  /** The questions about a conversation, oldest first. */
  list(key: string): SideItem[] {
    return [...(this.lists.get(key) ?? [])]
  }

  /** Starts to answer the question, and returns it in its waiting state. */
  ask(source: QuestionSource, question: string): SideItem {
    const { key, kind, providerSession, ...place } = source
    if (kind !== 'zun' && kind !== 'project') throw new Error(SIDE_COPY.notHere)
    const asked = cut(question.trim(), SIDE_MAX_CHARS)
    if (!asked) throw new Error(SIDE_COPY.empty)
    if (providerSession === null) throw new Error(SIDE_COPY.notReady)
    const items = this.lists.get(key) ?? []
    if (items.some(({ status }) => status === 'answering')) throw new Error(SIDE_COPY.busy)

    const { clock, emit, log } = this.deps
    const item: SideItem = {
      id: randomUUID(),
      question: asked,
      status: 'answering',
      answer: null,
      askedAt: clock.now(),
    }
    items.push(item)
    items.splice(0, items.length - ITEMS_MAX)
    this.lists.set(key, items)
    log('side.ask', key, { id: item.id, chars: asked.length })
    emit({ type: 'side.changed', sessionKey: key, item })
    void this.answer(key, items, item, { ...place, question: asked, resume: providerSession })
    return item
  }

  /** Drops the conversation's questions. An answer that arrives later is ignored. */
  forget(key: string): void {
    this.lists.delete(key)
  }

  readonly onEvent = (event: EngineEvent): void => {
    if (event.type === 'session.cleared') this.forget(event.sessionKey)
    else if (event.type === 'session.removed') this.forget(event.key)
  }

  private async answer(key: string, items: SideItem[], item: SideItem, question: AskedAside): Promise<void> {
    const { ask, emit, log } = this.deps
    const answer = await ask(question).catch((error) => ({ ok: false, error: String(error) }) as const)
    if (this.lists.get(key) !== items) return
    const settled: SideItem = answer.ok
      ? { ...item, status: 'done', answer: answer.text }
      : { ...item, status: 'failed', answer: SIDE_COPY[answer.error === 'timeout' ? 'timeout' : 'failed'] }
    items[items.indexOf(item)] = settled
    log('side.answer', key, {
      id: item.id,
      ok: answer.ok,
      ...(answer.ok ? { chars: answer.text.length } : { error: answer.error }),
    })
    emit({ type: 'side.changed', sessionKey: key, item: settled })
  }
}
