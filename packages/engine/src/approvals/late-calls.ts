import { isDeepStrictEqual } from 'node:util'
import { type Approval, fields } from '@pelmoria/contract'
import type { Db, Statements } from '../core'
import { SHELL_TOOLS } from './check/tool-names'
import { originFromName, originName, stricter, type TurnOrigin } from './turn-origin'

/** A tool call whose agent went on before the person answered its card. */
export interface LateCall {
  /** Whom the call acts for. */
  origin: TurnOrigin
  cwd: string
  /**
   * What the call would act on, if the card does not show all of it. Not stored: after a restart the call needs consent
   * again.
   */
  target?: string
}

/** The fields by which a card is compared with a new permission question. */
type Question = Pick<Approval, 'tool' | 'input' | 'summary'>

const TAG = 'late-call:'

/** Tags the turn in which an allowed late call may run. */
export const lateCallTag = (approvalId: string): string => TAG + approvalId

export const lateCallApprovalId = (tag: string | null | undefined): string | null =>
  tag?.startsWith(TAG) ? tag.slice(TAG.length) : null

/**
 * The part of a call that must be the same. A shell command's description is left out, since agents word it differently
 * each time.
 */
const comparedInput = ({ tool, input }: Question): unknown => {
  if (!SHELL_TOOLS.includes(tool)) return input
  const { description, ...rest } = fields(input)
  return rest
}

/** Whether consent to the card covers the question. An edited card still shows the summary of the old input. */
export const isSameCall = (card: Approval, asked: Question): boolean =>
  card.tool === asked.tool &&
  isDeepStrictEqual(comparedInput(card), comparedInput(asked)) &&
  (card.status === 'edited' || card.summary === asked.summary)

const REMOVE = 'DELETE FROM late_calls WHERE approval_id = ?'

/** Late calls whose card is still open or whose consent has not been used. */
export class LateCalls {
  private readonly calls: Map<string, LateCall>
  private readonly statements

  /** While the disk is full, statements of `writes` are deferred, and those of `db` throw. */
  constructor(db: Db, writes: Statements) {
    this.statements = {
      insert: db.prepare<[string, string, string]>(
        'INSERT INTO late_calls (approval_id, origin, cwd) VALUES (?, ?, ?)',
      ),
      use: db.prepare<[string]>(REMOVE),
      setOrigin: writes.prepare<[string, string]>('UPDATE late_calls SET origin = ? WHERE approval_id = ?'),
      remove: writes.prepare<[string]>(REMOVE),
    }
    const stored = db.prepare<[], { id: string; origin: string; cwd: string }>(
      'SELECT approval_id AS id, origin, cwd FROM late_calls',
    )
    this.calls = new Map(
      stored.all().map(({ id, origin, cwd }) => [id, { origin: originFromName(origin), cwd }]),
    )
  }

  get ids(): string[] {
    return [...this.calls.keys()]
  }

  get(approvalId: string): LateCall | undefined {
    return this.calls.get(approvalId)
  }

  add(approvalId: string, call: LateCall): void {
    this.statements.insert.run(approvalId, originName(call.origin), call.cwd)
    this.calls.set(approvalId, call)
  }

  /** Gives the call a stricter origin. */
  raise(approvalId: string, origin: TurnOrigin): void {
    const call = this.calls.get(approvalId)
    if (!call || stricter(call.origin, origin) === call.origin) return
    this.statements.setOrigin.run(originName(origin), approvalId)
    this.calls.set(approvalId, { ...call, origin })
  }

  /** Uses up the consent. Throws on a full disk, since otherwise a restart could let the call run twice. */
  use(approvalId: string): void {
    this.statements.use.run(approvalId)
    this.calls.delete(approvalId)
  }

  remove(approvalId: string): void {
    if (this.calls.delete(approvalId)) this.statements.remove.run(approvalId)
  }
}
