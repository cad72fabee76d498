import { isDeepStrictEqual } from 'node:util'
import { type Approval, fields } from '@pelmoria/contract'
import type { Db, Statements } from '../core'
import { SHELL_TOOLS } from './check/tool-names'
import { originFromName, originName, stricter, type TurnOrigin } from './turn-origin'

/** A call whose agent had to go on before the person answered its card. */
export interface LateCall {
  /** Whom it acts for. */
  origin: TurnOrigin
  cwd: string
  /** What `CardOptions` says of it. A restart forgets it, and then the call asks again. */
  target?: string
}

/** The card's question, as the permission check would put it. */
type Question = Pick<Approval, 'tool' | 'input' | 'summary'>

const TAG = 'late-call:'

/** The tag of the turn in which an allowed late call may be made. */
export const lateCallTag = (approvalId: string): string => TAG + approvalId

export const lateCallOf = (tag: string | null | undefined): string | null =>
  tag?.startsWith(TAG) ? tag.slice(TAG.length) : null

/** A shell command's description is for the reader only, and an agent words it anew each time. */
const essence = ({ tool, input }: Question): unknown => {
  if (!SHELL_TOOLS.includes(tool)) return input
  const { description, ...rest } = fields(input)
  return rest
}

/** Whether consent to the card covers the question. The card of an edited call still shows the old input. */
export const isSameCall = (card: Approval, asked: Question): boolean =>
  card.tool === asked.tool &&
  isDeepStrictEqual(essence(card), essence(asked)) &&
  (card.status === 'edited' || card.summary === asked.summary)

const REMOVE = 'DELETE FROM late_calls WHERE approval_id = ?'

/** The late calls whose card still waits, or whose consent has not been used. */
export class LateCalls {
  private readonly calls: Map<string, LateCall>
  private readonly statements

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

  /** Makes it act for someone less trusted. */
  raise(approvalId: string, origin: TurnOrigin): void {
    const call = this.calls.get(approvalId)
    if (!call || stricter(call.origin, origin) === call.origin) return
    this.statements.setOrigin.run(originName(origin), approvalId)
    this.calls.set(approvalId, { ...call, origin })
  }

  /** For the one call that the consent covers. It fails on a full disk, after which a restart could let the call run again. */
  use(approvalId: string): void {
    this.statements.use.run(approvalId)
    this.calls.delete(approvalId)
  }

  remove(approvalId: string): void {
    if (this.calls.delete(approvalId)) this.statements.remove.run(approvalId)
  }
}
