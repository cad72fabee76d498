import {
  type EngineClient,
  type EngineEvent,
  neededForList,
  type ProjectView,
  projectList,
  type SessionView,
} from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { ConversationStore, type Conversations } from './conversation-store'
import { projectOrder } from './project-order'

const session = (key: string, fields: Partial<SessionView> = {}) =>
  ({
    key,
    projectId: 'p',
    title: key,
    updatedAt: 0,
    phase: 'idle',
    archivedAt: null,
    lastTurnFailed: false,
    ...fields,
  }) as SessionView

/** An engine that answers only when the test calls `answer`. An older one ignores the limit. */
class Engine {
  sessions = new Map<string, SessionView>()
  asked = 0
  private waiting: (() => void)[] = []
  private listener = (_: EngineEvent) => {}

  constructor(private readonly older = false) {}

  readonly client = {
    onEvent: (listener: (event: EngineEvent) => void) => {
      this.listener = listener
      return () => {}
    },
    call: async (_: string, params: { limit: number; current?: string }) => {
      this.asked++
      const sessions = [...this.sessions.values()]
      const { needed, ...rest } = neededForList(sessions, params)
      await new Promise<void>((resolve) => this.waiting.push(resolve))
      if (this.older || needed.length === sessions.length) return { sessions }
      return { sessions: needed, rest }
    },
  } as unknown as EngineClient

  put(changed: SessionView) {
    this.sessions.set(changed.key, changed)
    this.listener({ type: 'session.changed', session: changed })
  }

  remove(key: string) {
    this.sessions.delete(key)
    this.listener({ type: 'session.removed', key })
  }

  /** Lets all answers arrive, including those to the calls that they cause. */
  async answer() {
    while (this.waiting.length > 0) {
      for (const arrive of this.waiting.splice(0)) arrive()
      await new Promise((resolve) => setTimeout(resolve))
    }
  }
}

const open = async (engine: Engine) => {
  const store = new ConversationStore()
  store.connect(engine.client)
  const opened = store.openProject('p')
  await engine.answer()
  await opened
  return store
}

/** The rows that the sidebar draws for a list, and how many conversations it reports as left out. */
const drawn = (sessions: readonly SessionView[], current?: string, rest = { hidden: 0, archived: 0 }) => {
  const { rows, earlier, threads, hidden, archived } = projectList(sessions, { current })
  return {
    rows: rows.map((row) => [row, earlier.get(row.key)?.map(({ key }) => key)]),
    threads: current && threads.get(current)?.map(({ key }) => key),
    hidden: hidden + rest.hidden,
    archived: archived + rest.archived,
  }
}

const randomFrom = (seed: number) => () => {
  seed = (seed * 16807) % 2147483647
  return seed / 2147483647
}

test.each([{ older: false }, { older: true }])(
  'whatever happens to the conversations, the part of them that is known draws the list of all (%o)',
  async ({ older }) => {
    const random = randomFrom(3)
    const engine = new Engine(older)
    for (let i = 0; i < 40; i++) engine.put(session(`s${i}`, { updatedAt: i }))
    const store = await open(engine)
    let now = 100
    let current: string | undefined
    const changes: ((one: SessionView) => Partial<SessionView>)[] = [
      () => ({ title: String(now) }),
      () => ({ phase: 'running', updatedAt: now }),
      () => ({ phase: 'idle' }),
      () => ({ asking: 1 }),
      () => ({ asking: 0, lastTurnFailed: random() < 0.2 }),
      () => ({ archivedAt: now }),
      () => ({ archivedAt: null }),
      ({ key }) => ({ handoff: { state: 'done', to: `s${Number(key.slice(1)) + 1}` } }),
      ({ key }) => (Number(key.slice(1)) % 3 ? {} : { threadOf: { key: 's1', title: '', state: 'done' } }),
    ]
    for (let round = 0; round < 400; round++) {
      now++
      const keys = [...engine.sessions.keys()]
      const one = engine.sessions.get(keys[Math.floor(random() * keys.length)] ?? '') as SessionView
      const kind = random()
      if (kind < 0.05) engine.remove(one.key)
      else if (kind < 0.1) engine.put(session(`s${now}`, { updatedAt: now }))
      else if (kind < 0.2) {
        current = one.key
        store.setOnScreen({ key: one.key, projectId: 'p' })
      } else engine.put({ ...one, ...changes[Math.floor(random() * changes.length)]?.(one) })
      if (random() < 0.5) continue // Several changes may come before an answer.
      await engine.answer()
      const { sessions = [], rest } = store.state.lists.get('p') ?? {}
      const inOrder = [...engine.sessions.values()]
      expect(drawn(sessions, current, rest)).toEqual(drawn(inOrder, current))
    }
  },
)

test('a change while an answer is under way leaves no conversation out and counts none twice', async () => {
  const engine = new Engine()
  for (let i = 0; i < 4; i++) engine.put(session(`s${i}`, { updatedAt: i }))
  const store = await open(engine)
  const expectAll = (current?: string) => {
    const { sessions = [], rest } = store.state.lists.get('p') ?? {}
    expect(drawn(sessions, current, rest)).toEqual(drawn([...engine.sessions.values()], current))
  }

  store.closeProject('p')
  engine.put(session('s0', { phase: 'running' }))
  for (let i = 4; i < 9; i++) engine.put(session(`s${i}`, { updatedAt: i }))
  store.openProject('p')
  engine.put(session('s0'))
  await engine.answer()
  expectAll()

  store.setOnScreen({ key: 's1', projectId: 'p' })
  await engine.answer()
  store.setOnScreen({ key: 's2', projectId: 'p' })
  engine.put(session('s1', { updatedAt: 1, title: '새 이름' }))
  await engine.answer()
  expectAll('s2')
})

test('what an agent at work tells of itself asks for no list', async () => {
  const engine = new Engine()
  for (let i = 0; i < 40; i++) engine.put(session(`s${i}`, { updatedAt: i }))
  engine.put(session('busy', { phase: 'running' }))
  const store = await open(engine)
  for (let contextTokens = 0; contextTokens < 50; contextTokens++) {
    engine.put(session('busy', { phase: 'running', contextTokens, updatedAt: contextTokens }))
  }
  await engine.answer()
  expect([engine.asked, store.state.lists.get('p')?.rest?.hidden]).toEqual([1, 36])
  for (let i = 0; i < 40; i++) engine.put(session(`s${i}`, { archivedAt: 100 }))
  await engine.answer()
  expect([engine.asked, store.state.lists.get('p')?.rest]).toEqual([3, { hidden: 0, archived: 40 }])
  store.closeProject('p')
  engine.remove('s1')
  expect(engine.asked).toBe(3)
})

test('a list that comes late does not undo what events have told meanwhile', async () => {
  const engine = new Engine()
  for (const key of ['changed', 'removed', 'other']) engine.put(session(key))
  const store = new ConversationStore()
  store.connect(engine.client)
  const opened = store.openProject('p')
  engine.put(session('changed', { title: '새 이름' }))
  engine.remove('removed')
  await engine.answer()
  await opened
  const titles = store.state.lists.get('p')?.sessions.map(({ title }) => title)
  expect(titles).toEqual(['새 이름', 'other'])
})

test('projects stand by their latest activity, those without any last and as they were made', () => {
  const project = (id: string, lastActiveAt: number | null = null) => ({ id, lastActiveAt }) as ProjectView
  const projects = [project('empty1'), project('old', 5), project('empty2'), project('quiet', 1)]
  const order = (known: Conversations) =>
    projectOrder(projects, known)
      .map(({ id }) => id)
      .join(' ')
  expect(order(new Map())).toBe('old quiet empty1 empty2')
  // An event lifts a project whose list was never loaded.
  expect(order(new Map([['quiet', { sessions: [session('s', { updatedAt: 9 })] }]]))).toBe(
    'quiet old empty1 empty2',
  )
})
