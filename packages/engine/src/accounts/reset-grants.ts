import { type Fields, fields, isRecord, records, text, texts } from '@pelmoria/contract'

/** An offer of the vendor to reset limits of a login. */
export interface ResetGrant {
  id: string
  resetsLeft: number
  endsAt: number | null
  /** The limit windows that this offer resets, such as "seven_day". */
  clears: string[]
  paused: boolean
  usableNow: boolean
  blocking: unknown[]
  givesBackWeekly: boolean
  percentUsed: Record<string, number>
}

interface ResetStatus {
  eligible: boolean
  ineligibleReason: string | null
  /** The periods whose limit is used up, such as "seven_day". */
  exhausted: string[]
  grants: ResetGrant[]
  weeklyResetsAt: number | null
  cooldownUntil: number | null
}

type GrantChoice =
  | { grant: ResetGrant; weeklyResetsAt: number }
  | { skip: 'ineligible' | 'not_weekly' | 'reset_soon' | 'cooldown' | 'no_grant' }

const WEEKLY = 'seven_day'
/** A limit that resets by itself within this time is not worth one of the vendor's resets. */
const SOON_MS = 24 * 60 * 60_000

const parseTime = (value: unknown): number | null => {
  const at = typeof value === 'string' ? Date.parse(value) : Number.NaN
  return Number.isNaN(at) ? null : at
}

const numbersOf = (value: unknown): Record<string, number> =>
  Object.fromEntries(
    Object.entries(fields(value)).filter((entry): entry is [string, number] => typeof entry[1] === 'number'),
  )

const grantOf = (entry: unknown): ResetGrant | null => {
  const { id, resets_left, clears, blocking, ...grant } = fields(entry)
  if (typeof id !== 'string' || typeof resets_left !== 'number' || !Array.isArray(clears)) return null
  return {
    id,
    resetsLeft: resets_left,
    endsAt: parseTime(grant.ends_at),
    clears: texts(clears),
    paused: grant.paused === true,
    usableNow: grant.usable_now === true,
    blocking: Array.isArray(blocking) ? blocking : [],
    givesBackWeekly: grant.gives_back_weekly === true,
    percentUsed: numbersOf(grant.percent_used),
  }
}

/** Reads the limit resets that the vendor offers a login, under the code name "cedar_ember". Null if it offers none. */
export const resetStatusOf = (answer: unknown): ResetStatus | null => {
  const status: unknown = fields(answer).cedar_ember
  if (!isRecord(status) || typeof status.eligible !== 'boolean') return null
  return {
    eligible: status.eligible,
    ineligibleReason: text(status.ineligible_reason) ?? null,
    exhausted: texts(status.exhausted),
    grants: grantsOf(status),
    weeklyResetsAt: parseTime(status.weekly_resets_at),
    cooldownUntil: parseTime(status.cooldown_until),
  }
}

const grantsOf = ({ grants }: Fields): ResetGrant[] =>
  records(grants)
    .map(grantOf)
    .filter((grant) => grant !== null)

const clearsWeekly = ({ clears }: ResetGrant): boolean => clears.includes(WEEKLY)

const reducesWeeklyUsage = (grant: ResetGrant): boolean =>
  clearsWeekly(grant) || (grant.givesBackWeekly && (grant.percentUsed.seven_day_overage_included ?? 0) > 0)

const isUsable = (grant: ResetGrant, now: number): boolean =>
  !grant.paused &&
  grant.usableNow &&
  grant.resetsLeft > 0 &&
  grant.blocking.length === 0 &&
  (grant.endsAt === null || grant.endsAt > now) &&
  reducesWeeklyUsage(grant)

/** Sorts grants that clear the weekly limit before the others, and then by their end. */
const compareGrants = (a: ResetGrant, b: ResetGrant): number => {
  if (clearsWeekly(a) !== clearsWeekly(b)) return clearsWeekly(a) ? -1 : 1
  if (a.endsAt === b.endsAt) return 0
  return (a.endsAt ?? Number.POSITIVE_INFINITY) - (b.endsAt ?? Number.POSITIVE_INFINITY)
}

/** The grant to lift the weekly limit with, or why none is used now. */
export const pickResetGrant = (status: ResetStatus, now: number): GrantChoice => {
  const { eligible, exhausted, weeklyResetsAt, cooldownUntil, grants } = status
  if (!eligible) return { skip: 'ineligible' }
  if (!exhausted.includes(WEEKLY)) return { skip: 'not_weekly' }
  if (weeklyResetsAt === null || weeklyResetsAt - now < SOON_MS) return { skip: 'reset_soon' }
  if (cooldownUntil !== null && cooldownUntil > now) return { skip: 'cooldown' }
  const [grant] = grants.filter((one) => isUsable(one, now)).sort(compareGrants)
  return grant ? { grant, weeklyResetsAt } : { skip: 'no_grant' }
}
