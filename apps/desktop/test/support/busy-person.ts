import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { AT_ATTR, type MethodName, type MethodParams, type MethodResult } from '@pelmoria/contract'
import type { Page } from 'playwright-core'

const PROJECT = '동네 빵집'

/** These sentences create something permanent, so they work only once. */
const ONCE = /가입|이미지 3안|쑥 라테/

const REST_MS = 150
const PATIENCE_MS = 180_000

/** Runs in the page: approves every card, confirms every question, and answers the request for a secret. */
const APPROVER = `
pelmoria.onEvent(async ({ type, approval }) => {
  if (type !== 'approval.requested') return
  const { id, input, tool } = approval
  if (tool.endsWith('secret_request')) {
    const values = Object.fromEntries(input.fields.map((field) => [field, 'any-key-will-do']))
    await pelmoria.call('vault.answerRequest', { id, values })
  } else await pelmoria.call('approval.decide', { id, decision: 'approve' })
})
setInterval(() => {
  for (const button of document.querySelectorAll('[role=alertdialog] button')) {
    if (button.textContent === '확인') button.click()
  }
}, 500)`

/** Simulates a person who works in every subsystem of the demo, round after round. */
export class BusyPerson {
  rounds = 0
  /** Descriptions of what failed. */
  readonly failures: string[] = []
  private projectId = ''
  private computers: string[] = []
  private sessionKey = ''

  constructor(
    private readonly page: Page,
    /** The demo's home folder. */
    private readonly home: string,
    /** Messages to which the demo's model has an answer. */
    private readonly sentences: string[],
  ) {}

  async start(): Promise<void> {
    await this.page.evaluate(APPROVER)
    const [{ projects }, { computers }] = await Promise.all([
      this.call('project.list', {}),
      this.call('network.computers', {}),
    ])
    this.projectId = String(projects.find(({ name }) => name === PROJECT)?.id)
    this.computers = computers.map(({ id }) => id)
    await this.sidebarButton(PROJECT).click()
  }

  call<M extends MethodName>(method: M, params: MethodParams<M>): Promise<MethodResult<M>> {
    return this.page.evaluate(`pelmoria.call('${method}', ${JSON.stringify(params)})`)
  }

  async round(): Promise<void> {
    this.rounds++
    const sentences = this.sentences.filter((sentence) => this.rounds === 1 || !ONCE.test(sentence))
    await this.attempt('a new conversation', () => this.beginConversation())
    for (const sentence of sentences) await this.attempt(sentence, () => this.ask(sentence))
    await this.attempt('the rail', () => this.openTabs())
    await this.attempt('terminals', () => this.useTerminals())
    await this.attempt('the vault', () => this.useVault())
    await this.attempt('work files', () => this.editWorkFiles())
    await this.attempt('designs', () => this.editDesign())
    await this.attempt('slides', () => this.useSlides())
    await this.attempt('a timeline', () => this.useTimeline())
    await this.attempt('lists', () => this.useLists())
    await this.attempt('mail', () => this.readMail())
    await this.attempt('rooms', () => this.chat())
    await this.attempt('checks', () => this.runChecks())
    await this.attempt('a meeting', () => this.importMeeting())
    await this.attempt('the end of the conversation', () => this.removeConversations())
  }

  private async attempt(what: string, work: () => Promise<unknown>): Promise<void> {
    await work().catch((error) => this.failures.push(`${what}: ${String(error).slice(0, 300)}`))
  }

  private button(name: string | RegExp) {
    return this.page.getByRole('button', { name, exact: true }).first()
  }

  private sidebarButton(name: string) {
    return this.page.getByRole('navigation').getByRole('button', { name, exact: true }).first()
  }

  private async sessions() {
    return (await this.call('session.list', { projectId: this.projectId })).sessions
  }

  private async until(reached: () => Promise<boolean>): Promise<void> {
    for (const end = Date.now() + PATIENCE_MS; !(await reached()); await pause(REST_MS)) {
      if (Date.now() > end) throw new Error('it takes too long')
    }
  }

  private async beginConversation() {
    const before = new Set((await this.sessions()).map(({ key }) => key))
    await this.sidebarButton('새 대화').click()
    await this.until(async () => {
      this.sessionKey = (await this.sessions()).find(({ key }) => !before.has(key))?.key ?? ''
      return this.sessionKey !== ''
    })
  }

  /** Sends the sentence, and waits until its conversation and all threads are idle. */
  private async ask(text: string) {
    const key = this.sessionKey
    await this.call('session.send', {
      ...{ key, text },
      ...(text.startsWith('@') && { computers: this.computers }),
    })
    let quiet = 0
    await this.until(async () => {
      quiet = (await this.sessions()).every(({ phase }) => phase === 'idle') ? quiet + 1 : 0
      return quiet === 3 // check three times, since a thread's report may begin another turn
    })
    const { messages } = await this.call('session.history', { key, limit: 50 })
    const answer = messages.findLast(({ role }) => role === 'assistant')?.text ?? ''
    if (/하지 (못했|않았)어요/.test(answer)) throw new Error(answer)
  }

  private async openTabs() {
    for (const tab of await this.page.getByRole('tablist', { name: '도구' }).getByRole('tab').all()) {
      if (!(await tab.isEnabled())) continue
      await tab.click()
      await pause(500)
      await tab.click()
    }
  }

  private async useTerminals() {
    for (const slot of [1, 2]) {
      const { sessionKey } = this
      const { terminal } = await this.call('terminal.open', { sessionKey, cols: 80, rows: 24, slot })
      await this.call('terminal.input', { id: terminal.id, data: 'seq 1 20000\n' })
      await pause(500)
      await this.call('terminal.kill', { id: terminal.id })
    }
  }

  private async useVault() {
    const fields = [{ name: 'KEY', type: 'text' as const, value: 'any-key-will-do' }]
    const { secret } = await this.call('vault.put', { secret: { name: 'spare-key', kind: 'token', fields } })
    await this.call('vault.remove', { id: secret.id })
  }

  private async editWorkFiles() {
    const { sessionKey } = this
    const { docs } = await this.call('doc.list', { sessionKey })
    for (const { name, markdown, updatedAt } of docs) {
      await this.call('doc.save', { sessionKey, name, markdown: `${markdown}\n끝`, base: updatedAt })
    }
    for (const kind of ['board', 'sheet', 'timeline'] as const) {
      const { files } = await this.call('work.list', { sessionKey, kind })
      for (const { name, text, updatedAt } of files) {
        await this.call('work.save', { sessionKey, kind, name, text: `${text}\n`, base: updatedAt })
      }
    }
  }

  private async editDesign() {
    const { sessionKey } = this
    for (const size of [20, 21, 22, 23]) {
      const [frame] = (await this.call('design.list', { sessionKey })).frames
      if (!frame) throw new Error('there is no design')
      const at = Number(frame.html.split(`${AT_ATTR}="`)[1]?.split('"')[0])
      const edit = { style: { 'font-size': `${size}px` } }
      await this.call('design.edit', { sessionKey, name: frame.name, base: frame.updatedAt, at, edit })
    }
  }

  private async useSlides() {
    const { sessionKey } = this
    const deck = String((await this.call('slides.decks', { sessionKey })).decks[0]?.name)
    await this.call('slides.read', { sessionKey, deck })
    const copy = await this.call('slides.copy', { sessionKey, deck })
    await this.call('slides.remove', { sessionKey, deck: copy.deck.name })
    for (const format of ['pdf', 'pptx', 'html']) {
      await this.page.evaluate(`pelmoriaShell.slides.export('${sessionKey}', '${deck}', '${format}')`)
    }
  }

  private async useTimeline() {
    const { sessionKey } = this
    const { files } = await this.call('work.list', { sessionKey, kind: 'timeline' })
    const name = String(files[0]?.name)
    await this.call('timeline.frames', { sessionKey, name, at: [1, 5] })
    await this.call('timeline.peaks', { sessionKey, name, media: 'song' })
  }

  /** Taxes and business cards. */
  private async useLists() {
    const income = { date: '2026-01-02', payer: '꽃집', gross: 1_000_000, withheld: 33_000, memo: '' }
    const { incomes } = await this.call('tax.saveIncome', { income })
    await this.call('tax.removeIncome', { id: String(incomes.find(({ payer }) => payer === '꽃집')?.id) })
    const { card } = await this.call('cards.save', { fields: { name: '김하나', company: '꽃집' } })
    await this.call('cards.remove', { id: card.id })
  }

  private async readMail() {
    const { items } = await this.call('mailbox.list', { box: 'inbox' })
    for (const { accountId, threadId } of items.slice(0, 5)) {
      await this.call('mailbox.thread', { accountId, threadId })
    }
  }

  private async chat() {
    await this.button(/^팀 채팅/).click()
    // From the second round on, the chat opens with this room.
    if (this.rounds === 1) await this.button(/^빵집 식구들/).click()
    const { result } = await this.call('rooms.call', { fn: 'room_list' })
    const [room] = result as { id: string }[]
    await this.call('rooms.call', { fn: 'room_send', args: { room: room?.id, body: '안녕하세요' } })
    await this.button('팀 채팅 닫기').click()
  }

  private async runChecks() {
    for (const id of ['harness-evolve', 'disk-hygiene']) await this.call('checks.runNow', { id })
  }

  private async importMeeting() {
    const meetings = async () => (await this.call('meeting.list', {})).meetings
    const before = (await meetings()).length
    await this.button('회의').click()
    await this.page.locator('input[accept^="audio"]').setInputFiles(path.join(this.home, '아침 회의.wav'))
    await this.until(async () => {
      const all = await meetings()
      return all.length > before && all.every(({ status }) => status === 'done')
    })
  }

  private async removeConversations() {
    for (const { key, threadOf } of await this.sessions()) {
      if (threadOf || key === this.sessionKey) await this.call('session.remove', { key })
    }
  }
}
