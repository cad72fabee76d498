import { writeFileSync } from 'node:fs'
import path from 'node:path'
import type { ApprovalDecision, MailReplyCard } from '@pelmoria/contract'
import type { NewMail } from '@pelmoria/stand-ins/google'
import { onTestFinished, vi } from 'vitest'
import type { MailAnswer, MailInput } from '../src/agent-jobs'
import { ApprovalStore } from '../src/approvals'
import { openDb } from '../src/core'
import { SignedOut } from '../src/google'
import { reachGoogle } from '../src/google/reach-google'
import { MailService } from '../src/mail-autopilot/mail-service'
import { FakeClock } from './fake-clock'
import { testGoogle } from './google-fixture'
import { tempFolder } from './temp-db'
import { watchedDb } from './watched-db'

export const DRAFT = '네, 가능합니다.'

/** A mail reader that drafts a reply to every mail whose subject ends with a question mark. */
export const plainReader = async ({ subject }: MailInput): Promise<MailAnswer> =>
  subject.endsWith('?')
    ? { ok: true, category: '답장 필요', summary: '묻는 메일', needsReply: true, draft: { body: DRAFT } }
    : { ok: true, category: '참고', summary: '알리는 메일', needsReply: false, draft: null }

/** The mail autopilot with a real database and the stand-in for Google. It is enabled for the account "개인". */
export const mailFixture = async () => {
  const clock = new FakeClock(new Date(2026, 2, 9, 10).getTime())
  const google = await testGoogle({ now: () => clock.now() })
  const box = google.mailbox()
  const accountId = 'account'
  const notes: string[] = []
  const logs: object[] = []
  const reader = vi.fn(plainReader)
  const emit = vi.fn()
  /** `step` is called after each write to the database, before each request and before each answer. */
  const hooks = {
    step: (_kind: 'write' | 'request' | 'answer') => {},
    offline: false,
    signedOut: false,
    /** Called before the service starts, when the person can already answer cards. */
    opened: (_approvals: ApprovalStore) => {},
  }

  const boot = async (image?: Buffer) => {
    const file = path.join(tempFolder(), 'engine.db')
    if (image) writeFileSync(file, image)
    const db = openDb(file)
    db.pragma('synchronous = OFF')
    const watched = watchedDb(db, () => hooks.step('write'))
    const approvals = new ApprovalStore(watched, clock)
    const life = { killedAt: undefined as Buffer | undefined }
    const killOrFail = (kind: 'request' | 'answer') => {
      hooks.step(kind)
      if (hooks.offline || life.killedAt) throw new Error('line down')
    }
    const { token, fetch: send } = google.api()
    const guarded: typeof fetch = async (url, init) => {
      killOrFail('request')
      const answer = await send(url, init)
      killOrFail('answer')
      return answer
    }
    const service = new MailService({
      db: watched,
      clock,
      pcId: 'here',
      emit,
      log: (kind, _key, detail) => logs.push({ kind, ...detail }),
      google: {
        list: () => [{ id: accountId, label: '개인', email: google.email }],
        api: () => ({
          token: () => (hooks.signedOut ? Promise.reject(new SignedOut('로그인이 풀렸어요')) : token()),
          fetch: reachGoogle(guarded),
        }),
      },
      reader,
      approvals,
      cardSession: 'zun',
      notify: (text) => life.killedAt || notes.push(text),
    })
    onTestFinished(() => {
      service.stop()
      db.close()
    })
    hooks.opened(approvals)
    await new Promise(setImmediate)
    service.start()
    return Object.assign(life, { db, approvals, service })
  }
  let life = await boot()
  await life.service.tick()
  await life.service.setAutopilot({ accountId, on: true })

  const cards = () =>
    life.approvals.pending().map((card) => ({ ...card, input: card.input as MailReplyCard }))
  /** Resolves when all current work on mails has finished. */
  const settled = async () => {
    await new Promise(setImmediate)
    // An edit with a wrong version waits for the item's lock, and is then refused.
    const refused = life.service
      .items()
      .map((item) => life.service.updateDraft({ ...item, body: '', version: -1 }))
    await Promise.allSettled(refused)
  }
  /** Simulates a crash: from now on, nothing reaches the disk or Gmail. */
  const kill = () => {
    life.killedAt ??= life.db.serialize()
  }
  return {
    ...{ clock, google, box, accountId, notes, logs, reader, emit, hooks, cards, settled, kill },
    get life() {
      return life
    },
    get service() {
      return life.service
    },
    states: () =>
      life.service
        .items()
        .sort((a, b) => a.receivedAt - b.receivedAt)
        .map(({ state }) => state),
    arrive(mail: NewMail = {}) {
      const fields = {
        from: '김민준 <minjun@example.com>',
        subject: '주문 되나요?',
        text: '식빵 열 개요',
        ...mail,
      }
      const { id: messageId, threadId } = box.addMail(fields)
      clock.sleep(1000)
      return { accountId, messageId, threadId }
    },
    async decide(decision: ApprovalDecision, id = cards()[0]?.id ?? '', input?: unknown) {
      life.approvals.decide(id, decision, input)
      await settled()
    },
    /** Restarts with the data that the crash left, and waits for the first poll. */
    async restart() {
      kill()
      life.service.stop()
      life = await boot(life.killedAt)
      await life.service.tick()
    },
  }
}
