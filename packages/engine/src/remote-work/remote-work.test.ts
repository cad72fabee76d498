// Whole engines that work for each other over the stand-in daemon.
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import type { Approval } from '@pelmoria/contract'
import Database from 'better-sqlite3'
import { expect, onTestFinished, test, vi } from 'vitest'
import { LeapingClock } from '../../testing/leaping-clock'
import { openEngine } from '../../testing/open-engine'
import { ScriptedAgent } from '../../testing/scripted-agent'
import { type TeamComputer, teamNetwork } from '../../testing/team-network'
import { tempFolder } from '../../testing/temp-db'
import { connectTo } from '../../testing/tool-client'
import type { AgentChildOptions } from '../agents'
import { COORDINATOR_COPY } from '../coordinator'
import type { Db } from '../core'
import type { ToolServer } from '../tool-servers'
import { encode, newId, parseEnvelope } from './envelope'
import { REMOTE_COPY } from './texts'

// A test makes several polls in a row, and one poll alone may take 20 seconds, so the limit for
// the whole test is higher.
vi.setConfig({ testTimeout: 60_000 })
/**
 * Repeats the read until the matcher passes or the time is up. Effects cross engines, daemon and
 * agents asynchronously, so the result has to be awaited.
 */
const soon = <T>(read: () => T) => expect.poll(read, { timeout: 20_000 })

const WORK = { title: '메뉴 고치기', task: '가격을 올려 줘' }

/** The application on a computer of the team, with the project "shop". */
class Pc {
  /**
   * In the order in which the engine started them. The list outlives a restart of the engine, so
   * the first agent after a restart gets the next index, not 0.
   */
  readonly agents: { agent: ScriptedAgent; options: AgentChildOptions }[] = []
  readonly cards: Approval[] = []
  readonly clock = new LeapingClock()
  private readonly dataDir = tempFolder()
  /**
   * Set by `start`, which `on` awaits before it hands out the object. A restart replaces it, so
   * listeners added to the old engine do not carry over.
   */
  engine!: ReturnType<typeof openEngine>
  projectId = ''

  private constructor(readonly computer: TeamComputer) {}

  static async on(computer: TeamComputer): Promise<Pc> {
    const pc = new Pc(computer)
    await pc.start()
    const dir = path.join(tempFolder(), 'shop')
    mkdirSync(dir)
    pc.projectId = (await pc.engine.call('project.add', { dir })).project.id
    return pc
  }

  /**
   * Opens a new engine on the same data folder, also after a stop. It returns once this engine has
   * asked for its mail: by then its mailbox address is set, and work can be sent without a
   * `notReady` refusal.
   */
  async start(): Promise<void> {
    this.engine = openEngine(this.dataDir, {
      clock: this.clock,
      network: this.computer.places,
      memory: () => ({ total: 1, available: 0, cpu: null }), // room for two agents
      startChild: (options) => {
        const agent = new ScriptedAgent()
        this.agents.push({ agent, options })
        return agent
      },
    })
    this.engine.onEvent((event) => event.type === 'approval.requested' && this.cards.push(event.approval))
    const { calls } = this.computer
    // After a restart the list still holds the `inbox` calls of the engine before, so only later
    // ones count.
    const before = calls.length
    await this.engine.start()
    await soon(() => calls.slice(before).some(({ op }) => op === 'inbox')).toBe(true)
  }

  /** Waits until the n-th started agent has got a message, and returns it. */
  async agent(n: number): Promise<ScriptedAgent> {
    // An agent that does not exist yet gives undefined, which fails the matcher as well. One wait
    // thus covers both the start and the first message.
    await soon(() => this.agents[n]?.agent.sent.length).toBeGreaterThan(0)
    return this.agents[n]?.agent as ScriptedAgent
  }

  /** Starts a turn in which the person tagged computers. Returns its agent, and the tool that sends work to them. */
  async coordinate(computers: string[]) {
    const { call } = this.engine
    const { key } = (await call('session.create', { projectId: this.projectId })).session
    await call('session.setCodeSetting', { key, setting: 'off' })
    await call('session.send', { key, text: '맡겨 줘', computers })
    // Takes agent 0, so this must be the first turn on the computer.
    const agent = await this.agent(0)
    const server = this.agents[0]?.options.mcpServers?.['pelmoria-coordinator'] as () => Promise<ToolServer>
    const client = await connectTo(await server())
    // The input overrides `WORK`, so a test names just what it is about. The text is JSON when the
    // work was sent, and a sentence for the agent when it was refused.
    const start = async (input: object) => {
      const { content } = await client.callTool({ name: 'computer_start', arguments: { ...WORK, ...input } })
      return (content as { text: string }[])[0]?.text
    }
    return { agent, start }
  }

  async conversations() {
    return (await this.engine.call('session.list', { projectId: this.projectId })).sessions
  }

  /**
   * Decides the first card that this computer ever got. Later cards need a call with their own id.
   */
  decide(decision: 'approve' | 'decline') {
    return this.engine.call('approval.decide', { id: this.cards[0]?.id ?? '', decision })
  }

  /**
   * What the daemon still holds. A message counts until the engine confirms it, so 0 shows that
   * handling is finished, not merely begun.
   */
  get mailCount(): number | undefined {
    return this.computer.daemon.mailboxes[0]?.messages.length
  }

  get sent() {
    return this.computer.daemon.sent.map(({ body }) => parseEnvelope(body))
  }
}

/**
 * `person` picks the case. With another person than the sender's, the receiver is a teammate's
 * computer and the work waits for an approval; with the same person it opens at once.
 */
const twoPcs = async (person: string) => {
  const [here, there] = await teamNetwork({ person: 'kim', machine: 'desk' }, { person, machine: 'pos' })
  const sender = await Pc.on(here)
  const receiver = await Pc.on(there)
  return { sender, receiver, ...(await sender.coordinate([there.daemon.endpoint])) }
}

/** Starts one computer of kim. Two others, lee/pos and kim/home, are only listed in the directory. */
const onePc = async () => {
  const peers = [
    { person: 'lee', machine: 'pos' },
    { person: 'kim', machine: 'home' },
  ]
  const [computer] = await teamNetwork({ person: 'kim', peers })
  const pc = await Pc.on(computer)
  // Puts mail straight into the mailbox, by default from another computer of the same person, so
  // it counts as own work. `message` replaces fields of the daemon's message, even the whole body,
  // while `request` replaces fields inside the envelope. The project is written in capitals
  // although its folder is "shop", so the default also relies on a match that ignores case.
  const put = (message: object = {}, request: object = {}) => {
    const body = encode({
      type: 'request',
      id: newId(),
      project: 'SHOP',
      fromTitle: '대화',
      ...WORK,
      ...request,
    })
    return computer.daemon.call('dev.put', {
      to: 'kim/pelmoria-2',
      from: 'kim/pelmoria@home',
      body,
      ...message,
    })
  }
  return { pc, put }
}

test("a teammate's work waits for the person, runs under the strictest consent, and is reported", async () => {
  const { sender, receiver, agent, start } = await twoPcs('lee')
  // The machine is called "pos". `findComputer` folds both names before it compares them.
  expect(JSON.parse((await start({ computer: 'POS' })) ?? '')).toMatchObject({
    project: 'shop',
    state: 'delivered',
  })
  // Ends the sender's turn, so the report can later start a turn of its own instead of being
  // queued.
  agent.answer('보냈어요')
  await soon(() => receiver.cards[0]?.summary).toBe(
    REMOTE_COPY.ask('kim/pelmoria', 'shop', WORK.title, WORK.task),
  )
  // A request that is still undecided outlives the restart: the card from before it can be
  // approved afterwards, and no conversation exists until then.
  await receiver.engine.stop()
  await receiver.start()
  expect(await receiver.conversations()).toEqual([])

  await receiver.decide('approve')
  const worker = await receiver.agent(0)
  expect(worker.sent[0]?.text).toContain(REMOTE_COPY.workNote('kim/pelmoria', '맡겨 줘') + WORK.task)
  expect(await receiver.conversations()).toMatchObject([{ title: WORK.title }])
  // In a turn of the person's own, this command would need no approval.
  const removal = receiver.agents[0]?.options.canUseTool('Bash', { command: 'git push --force' })
  // `removal` is left pending here and awaited after the decline, since the decision is what
  // answers it.
  await soon(() => receiver.cards[1]?.tool).toBe('Bash')
  await receiver.engine.call('approval.decide', { id: receiver.cards[1]?.id ?? '', decision: 'decline' })
  await removal

  worker.answer('올렸어요')
  await soon(() => agent.sent[1]?.text).toContain(
    `${REMOTE_COPY.reportHead('pos', WORK.title, 'done')}\n\n올렸어요`,
  )
  await soon(() => sender.mailCount).toBe(0)
  // The turn that runs now was begun by the report and not by the person, so the same call that
  // worked above is refused.
  expect(await start({ computer: 'pos' })).toBe(REMOTE_COPY.notOwner)
})

test('a report that waits for its turn stays with the daemon, and is read once', async () => {
  const { sender, receiver, agent, start } = await twoPcs('lee')
  await start({ computer: 'pos' })
  // The sender's agent has not answered yet. Its turn stays open, and the report has to queue
  // behind it.
  await soon(() => receiver.cards.length).toBe(1)
  await receiver.decide('decline')
  await soon(() => sender.mailCount).toBe(1)
  const inboxCalls = () => sender.computer.calls.filter(({ op }) => op === 'inbox').length
  const before = inboxCalls()
  // At least three more rounds of the mail loop must pass. The daemon offers the held report again
  // in them, and it must still be unconfirmed afterwards.
  await soon(inboxCalls).toBeGreaterThan(before + 2)
  expect(sender.mailCount).toBe(1)

  agent.answer('보냈어요')
  await soon(() => sender.mailCount).toBe(0)
  expect(agent.sent[1]?.text).toContain(REMOTE_COPY.declined)
  const [{ key = '' } = {}] = await sender.conversations()
  const { messages } = await sender.engine.call('session.history', { key })
  // The report was handled in several rounds, but `queuedReports` returns the message id of the
  // first one, so no second chat message is made.
  expect(messages.filter(({ text }) => text.includes(REMOTE_COPY.declined))).toHaveLength(1)
})

// With false, the report arrives after the new conversation has started. With true, it is already
// queued in the old one, which must drop it so that the daemon's copy reaches the new one.
test.each([false, true])(
  'a report follows the conversation that sent the work when it goes on in a new one; waiting: %s',
  async (waits) => {
    const { sender, receiver, agent, start } = await twoPcs('kim')
    await start({ computer: 'pos' })
    const [{ key = '' } = {}] = await sender.conversations()
    agent.push({ kind: 'running' }, { kind: 'context', tokens: 300_000 })
    agent.answer('보냈어요')
    // The handoff is requested again at each poll until the agent has its second message.
    await soon(async () => {
      await sender.engine.call('session.handoff', { key, action: 'now' })
      return agent.sent.length
    }).toBe(2)
    const report = async () => (await receiver.agent(0)).answer('올렸어요')
    if (waits) {
      await report()
      // The report is queued behind the handoff turn, which is still open because the agent has
      // not answered it.
      await soon(async () => (await sender.engine.call('session.history', { key })).held).toBe(1)
    }
    // Ends the handoff turn. The second agent belongs to the conversation that replaces the old
    // one.
    agent.answer('## 목표\n가게를 연다')
    const next = await sender.agent(1)
    next.answer('이어 가요')
    if (!waits) await report()
    await soon(() => next.sent[1]?.text).toContain('올렸어요')
  },
)

test('work goes only where the person said', async () => {
  const peers = [
    { person: 'lee', machine: 'a', label: '계산대' },
    { person: 'ahn', machine: 'b', label: '계산대' },
    { person: 'han', machine: 'off', online: false },
    { person: 'yun', machine: 'untagged' },
  ]
  const [computer] = await teamNetwork({ peers })
  const pc = await Pc.on(computer)
  const { computers } = await pc.engine.call('network.computers', {})
  const { start } = await pc.coordinate(
    computers.filter(({ person }) => person !== 'yun').map(({ id }) => id),
  )
  // The refusal lists the tagged computers by the name shown to people, so the shared label
  // appears twice, and the computer without a label appears under its machine name.
  expect(await start({ computer: 'untagged' })).toBe(
    REMOTE_COPY.notTagged('untagged', ['계산대', '계산대', 'off']),
  )
  expect(await start({ computer: '계산대' })).toContain(`"계산대" = ${computers[0]?.id}`)
  expect(await start({ computer: 'off' })).toBe(REMOTE_COPY.noWork('off'))
  expect(await start({ computer: 'a', project: 'other' })).toBe(REMOTE_COPY.notTaggedProject('other'))
  // These are 20,000 characters, but JSON writes each escape character as six, which makes about
  // 70,000 in the envelope.
  expect(await start({ computer: 'a', task: '\u001b['.repeat(10_000) })).toBe(COORDINATOR_COPY.tooLong)
  computer.set({
    answers: { send: { ok: true, result: { recipients: [{ state: 'refused', note: 'full' }] } } },
  })
  expect(await start({ computer: 'a' })).toBe(REMOTE_COPY.sentRefused('full'))
  // No refusal leaves a sent message behind, not even the one that came from the daemon.
  expect(pc.sent).toEqual([])
})

test('work goes to no other computer of the same name, this one included', async () => {
  const mac = { person: 'kim', machine: 'mac' }
  const [here, there] = await teamNetwork({ ...mac, peers: [mac] }, mac)
  const { start } = await (await Pc.on(here)).coordinate([there.daemon.endpoint])
  // Two other online computers have this name, the peer and `there`. `findComputer` leaves this
  // computer out, counts 2 and refuses.
  expect(await start({ computer: 'mac' })).toBe(REMOTE_COPY.namesakes('mac'))
  // No engine runs on `there`, so without the peer the only mailbox under this name is this
  // computer's own. Entries marked `isMe` are skipped, so the work is refused instead of coming
  // back here.
  here.set({ peers: [] })
  expect(await start({ computer: 'mac' })).toBe(REMOTE_COPY.noWork('mac'))
})

test('what is malformed, oversized, stale or not from an app opens nothing', async () => {
  const { pc, put } = await onePc()
  // The first four messages get no answer and the last four get a refusal each, hence exactly four
  // sent messages at the end.
  await put({ body: '{"pelmoria":' })
  await put({}, { fromTitle: 'a'.repeat(40_000) })
  await put({ from: 'lee/pelmoria@pos', body: encode({ type: 'projects', id: newId() }) })
  await put({ body: encode({ type: 'report', request: newId(), status: 'done', answer: '' }) })
  await put({ from: 'kim/shop@home' })
  // 31 minutes, just past the 30 after which a request is not opened any more.
  await put({ sent_at: Date.now() - 31 * 60_000 })
  await put({}, { project: 'other' })
  // The same request as the one before, but from a teammate. Its refusal must not name the
  // projects, hence the `null` in the last expected answer.
  await put({ from: 'lee/pelmoria@pos' }, { project: 'other' })
  const { notApp, expired, noProject } = REMOTE_COPY
  const answers = [notApp, expired, noProject('other', ['shop']), noProject('other', null)]
  await soon(() => pc.sent).toEqual(
    expect.arrayContaining(answers.map((answer) => expect.objectContaining({ status: 'refused', answer }))),
  )
  // Dropped and refused messages are confirmed too, or the daemon would keep returning them.
  await soon(() => pc.mailCount).toBe(0)
  expect([pc.sent.length, pc.cards, await pc.conversations()]).toEqual([4, [], []])
})

test("the person's own work opens at once and once only, and reports when its resumed turn ends", async () => {
  const { pc, put } = await onePc()
  await put({ message_id: 'm1' })
  const first = await pc.agent(0)
  first.push({ kind: 'init', providerSessionId: 'a1' }, { kind: 'picked-up', id: first.sent[0]?.id ?? '' })
  await soon(() => pc.mailCount).toBe(0)
  // The same message comes again after it was confirmed. It has to be confirmed once more without
  // opening a second conversation.
  await put({ message_id: 'm1' })
  await soon(() => pc.mailCount).toBe(0)
  expect(await pc.conversations()).toHaveLength(1)

  await pc.engine.stop()
  await pc.start()
  pc.computer.set({ fail: { send: 'no route' } })
  ;(await pc.agent(1)).answer('올렸어요')
  // Waits for the failed attempt, so what goes out after the next restart must be the report that
  // was kept.
  await soon(() => pc.computer.calls.some(({ op }) => op === 'send')).toBe(true)
  await pc.engine.stop()
  pc.computer.set({ fail: {} })
  await pc.start()
  await soon(() => pc.sent).toMatchObject([{ status: 'done', answer: '올렸어요' }])

  // While the application runs on, a report that could not be sent is tried again.
  pc.computer.set({ fail: { send: 'no route' } })
  const { calls } = pc.computer
  const before = calls.length
  await put()
  ;(await pc.agent(2)).answer('또 올렸어요')
  await soon(() => calls.slice(before).some(({ op }) => op === 'send')).toBe(true)
  pc.computer.set({ fail: {} })
  // Exactly the retry interval of the mail loop, which compares with `>=`. The loop checks the
  // clock only between two waits for mail.
  pc.clock.leap(5 * 60_000)
  await put({ body: 'no work' }) // ends the wait for mail
  await soon(() => pc.sent).toMatchObject([{}, { answer: '또 올렸어요' }])
})

test('work that ends on a full disk is reported with its answer, not as interrupted', async () => {
  // Must be set before the engine opens its database, because the first recorded `this` is how the
  // test gets hold of that connection. The spy still runs the real method.
  const pragma = vi.spyOn(Database.prototype, 'pragma')
  onTestFinished(() => pragma.mockRestore())
  const { pc, put } = await onePc()
  const db = pragma.mock.contexts[0] as Db // the size limit belongs to the engine's own connection
  const ended = vi.fn()
  pc.engine.onEvent(({ type }) => type === 'turn.ended' && ended())
  await put()
  const worker = await pc.agent(0)
  // 6,000 characters of three bytes each are 18,000 bytes, more than a default SQLite page of
  // 4,096 bytes holds, so storing the answer needs new pages.
  const answer = '답'.repeat(6000)

  // SQLite does not set this limit below the present size, so 1 freezes the file as it is, and a
  // write that needs another page fails as on a full disk.
  db.pragma('max_page_count = 1')
  worker.answer(answer)
  // The limit is lifted only after the turn has ended, so that it is the end of the turn that
  // meets the full disk.
  await soon(() => ended).toHaveBeenCalled()
  db.pragma('max_page_count = 1000000')
  await pc.engine.stop()
  await pc.start()
  await soon(() => pc.sent).toMatchObject([{ status: 'done', answer }])
})

test('work whose conversation is removed, or which a restart loses, is reported as interrupted', async () => {
  const { pc, put } = await onePc()
  await put()
  await pc.agent(0)
  await pc.engine.call('session.remove', { key: (await pc.conversations())[0]?.key ?? '' })
  await soon(() => pc.sent).toMatchObject([{ status: 'interrupted' }])

  // The third request waits for a free agent slot. This queue is only in memory.
  const ids = [newId(), newId(), newId()]
  for (const id of ids) await put({}, { id })
  // All three requests must be confirmed before the stop. Otherwise the daemon would deliver the
  // third again, and it would not be lost.
  await soon(() => pc.mailCount).toBe(0)
  await pc.engine.stop()
  await pc.start()
  // The empty object is the report on the removed conversation. The match also fixes the length,
  // so the two requests that had an agent must not be reported as interrupted.
  await soon(() => pc.sent).toMatchObject([{}, { request: ids[2], status: 'interrupted' }])
})
