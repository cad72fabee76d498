import type {
  AccountView,
  Approval,
  ChatMessage,
  ConversationHistory,
  EngineClient,
  EngineEvent,
} from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { createChatStore } from './chat-store'
import type { ChatTarget } from './chat-target'

const KEY = 'project:a'

const message = (id: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: 'user',
  text: id,
  ts: 1,
  ...more,
})
const approval = (id: string, sessionKey = KEY): Approval => ({
  id,
  sessionKey,
  tool: 'Bash',
  summary: id,
  input: {},
  status: 'pending',
})
const history = (more: Partial<ConversationHistory> = {}): ConversationHistory => ({
  key: KEY,
  messages: [],
  phase: 'idle',
  held: 0,
  background: 0,
  accountId: null,
  createdFiles: [],
  approvals: [],
  todos: [],
  ...more,
})

const account: AccountView = {
  id: 'a',
  label: 'A',
  emailMasked: 'an***@example.com',
  status: 'active',
  limitedUntil: null,
  usagePct: 12,
}

/** An open chat. The test answers its history calls in any order, and runs its animation frames. */
const openChat = (target: ChatTarget = { kind: 'session', key: KEY }) => {
  const answers: ((history: ConversationHistory | Promise<never>) => void)[] = []
  const listeners = new Set<(event: EngineEvent) => void>()
  const frames: (() => void)[] = []
  const client = {
    call: (method: string) =>
      method === 'accounts.list'
        ? Promise.resolve({ accounts: [account], auto: true })
        : new Promise<ConversationHistory>((resolve) => answers.push(resolve)),
    onEvent: (listener: (event: EngineEvent) => void) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  } as unknown as EngineClient
  const store = createChatStore(client, target, undefined, (show) => frames.push(show))
  const close = store.subscribe(() => {})
  return {
    close,
    frames,
    historyCalls: () => answers.length,
    emit: (event: EngineEvent) => {
      for (const listener of listeners) listener(event)
    },
    answer: async (place: number, result: ConversationHistory | Promise<never>) => {
      answers[place]?.(result)
      await new Promise((resolve) => setTimeout(resolve))
    },
    shown: () => {
      for (const show of frames.splice(0)) show()
      return store.snapshot()
    },
  }
}
const ids = (items: { id: string }[]) => items.map(({ id }) => id)

test('a held message that the agent takes up moves to the end and is no longer held', async () => {
  const chat = openChat()
  await chat.answer(
    0,
    history({ messages: [message('held', { meta: { queued: true } }), message('answer')] }),
  )
  chat.emit({ type: 'message', sessionKey: KEY, message: message('held', { ts: 2 }) })
  expect(chat.shown().messages).toEqual([message('answer'), message('held', { ts: 2 })])
})

test('the activity line lives until the agent rests', () => {
  const chat = openChat()
  chat.emit({ type: 'turn.activity', sessionKey: KEY, text: '파일 읽기' })
  chat.emit({ type: 'phase', sessionKey: KEY, phase: 'running', held: 1, background: 0 })
  expect(chat.shown()).toMatchObject({ phase: 'running', held: 1, activity: '파일 읽기' })
  chat.emit({ type: 'session.removed', key: 'another' })
  expect(chat.shown()).toMatchObject({ phase: 'running' })
  chat.emit({ type: 'session.removed', key: KEY })
  expect(chat.shown()).toMatchObject({ phase: 'idle', held: 0, activity: null })
  chat.emit({ type: 'phase', sessionKey: KEY, phase: 'running', held: 1, background: 0 })
  chat.emit({ type: 'phase', sessionKey: KEY, phase: 'idle', held: 0, background: 0 })
  expect(chat.shown()).toMatchObject({ phase: 'idle', held: 0, activity: null })
})

test('a conversation that was deleted while the line was down takes no messages either', async () => {
  const chat = openChat()
  await chat.answer(0, Promise.reject(new Error('연결이 끊겼어요')))
  expect(chat.shown().removed).toBeUndefined()
  chat.emit({ type: 'session.cleared', sessionKey: KEY })
  await chat.answer(1, Promise.reject(new Error('대화를 찾을 수 없어요')))
  expect(chat.shown().removed).toBe(true)
})

test('the assistant takes nothing of other conversations, not even before it knows its key', async () => {
  const chat = openChat({ kind: 'zun' })
  chat.emit({ type: 'approval.requested', approval: approval('other') })
  chat.emit({ type: 'approval.requested', approval: approval('own', 'zun:pc') })
  expect(ids(chat.shown().approvals)).toEqual(['own'])

  await chat.answer(0, history({ key: 'zun:pc' }))
  chat.emit({ type: 'message', sessionKey: 'zun:other-pc', message: message('other') })
  chat.emit({ type: 'message', sessionKey: 'zun:pc', message: message('own') })
  expect(ids(chat.shown().messages)).toEqual(['own'])
})

test('what is told while a history is on its way stays, though that history is older', async () => {
  const chat = openChat()
  chat.emit({ type: 'phase', sessionKey: KEY, phase: 'idle', held: 0, background: 0 })
  chat.emit({ type: 'message', sessionKey: KEY, message: message('new') })
  chat.emit({ type: 'approval.requested', approval: approval('card') })
  await chat.answer(0, history({ phase: 'running', messages: [message('old')] }))
  expect(chat.shown()).toMatchObject({
    phase: 'idle',
    messages: [message('old'), message('new')],
    approvals: [approval('card')],
  })
})

test('a cleared conversation is empty at once and read again', async () => {
  const chat = openChat()
  await chat.answer(0, history({ messages: [message('old')], approvals: [approval('card')] }))
  chat.emit({ type: 'session.cleared', sessionKey: KEY })
  expect(chat.shown()).toMatchObject({ messages: [], approvals: [approval('card')] })
  expect(chat.historyCalls()).toBe(2)
})

test('a limit of any login reads the chat and the logins again, a change of login only its own chat', async () => {
  const chat = openChat()
  await chat.answer(0, history())
  chat.emit({ type: 'account.limited', accountId: 'a', until: 1 })
  expect(chat.historyCalls()).toBe(2)
  await chat.answer(1, history())
  const change = { type: 'account.switched', from: 'a', to: 'b', ladder: 1 } as const
  chat.emit({ ...change, sessionKey: 'project:other' })
  expect(chat.historyCalls()).toBe(2)
  chat.emit({ ...change, sessionKey: KEY })
  await chat.answer(2, history({ accountId: 'b' }))
  expect(chat.shown()).toMatchObject({ accountId: 'b', accounts: [account] })
})

test('a history leaves the messages that it does not change as they are, so that they are not drawn again', async () => {
  const chat = openChat()
  await chat.answer(0, history({ messages: [message('a'), message('b')] }))
  const before = chat.shown().messages
  chat.emit({ type: 'turn.ended', sessionKey: KEY, status: 'done' })
  await chat.answer(1, history({ messages: [message('a'), message('b', { text: 'changed' })] }))
  const after = chat.shown().messages
  expect(after[0]).toBe(before[0])
  expect(after[1]?.text).toBe('changed')
})

test('however many events come, the chat is drawn once a frame', () => {
  const chat = openChat()
  for (let n = 0; n < 300; n++) chat.emit({ type: 'turn.activity', sessionKey: KEY, text: `${n}` })
  expect(chat.frames).toHaveLength(1)
  expect(chat.shown().activity).toBe('299')
})

test('a chat that was left takes in nothing more', async () => {
  const chat = openChat()
  chat.close()
  chat.emit({ type: 'message', sessionKey: KEY, message: message('late') })
  await chat.answer(0, history({ messages: [message('late')] }))
  expect(chat.shown()).toMatchObject({ messages: [], loaded: false })
})
