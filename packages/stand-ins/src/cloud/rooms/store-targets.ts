/*
 * Decides which documents a listen target covers, whether its user may read them, and in what
 * order they are returned. `affects` is the cheap test after a commit, and `readTarget` then
 * checks access and computes the whole result anew.
 */
import type { Fields } from '../http'
import { collectionOf, type Document, type Documents, Time } from './documents'
import { mayRead } from './store-rules'
import { pathOf, plainValue, type WireQuery, type WireTarget } from './store-wire'

const DESCENDING = 2

/** The collection of a query, or the paths of the named documents. */
const pathsOf = ({ query, documents }: WireTarget): string[] =>
  query
    ? [[pathOf(query.parent), query.structuredQuery.from[0]?.collectionId].filter(Boolean).join('/')]
    : (documents?.documents.map(pathOf) ?? [])

/** Whether a write can change a target's result, or the permission to read it. */
export const affects = (target: WireTarget, written: string): boolean =>
  pathsOf(target).some((path) => path === collectionOf(written) || path.startsWith(written))

/** The documents of a target; null when the access rules refuse it. */
export const readTarget = (documents: Documents, userId: string, target: WireTarget): Document[] | null => {
  if (!target.query) {
    const paths = pathsOf(target)
    // One forbidden path refuses the whole target. A path without a document is simply left out
    // below.
    const allowed = paths.every((path) => mayRead(documents, userId, path))
    return allowed ? paths.flatMap((path) => documents.get(path) ?? []) : null
  }
  const { structuredQuery: query } = target.query
  const [collection = ''] = pathsOf(target)
  // A query over all rooms has no single room whose members could be checked. It is allowed only
  // if it filters on the user's own membership.
  const allowed =
    collection === 'rooms' ? asksOwnRooms(query, userId) : mayRead(documents, userId, collection)
  return allowed ? runQuery(documents.list(collection), query) : null
}

/**
 * Backticks quote names with special characters: "members.`a-1`" gives "members" and "a-1".
 */
const segmentsOf = (fieldPath: string): string[] => fieldPath.replaceAll('`', '').split('.')

const asksOwnRooms = ({ where }: WireQuery, userId: string): boolean =>
  where?.fieldFilter.value.booleanValue === true &&
  segmentsOf(where.fieldFilter.field.fieldPath).join() === `members,${userId}`

const fieldOf = ({ path, data }: Document, fieldPath: string): unknown =>
  fieldPath === '__name__'
    ? path
    : segmentsOf(fieldPath).reduce<unknown>((value, name) => (value as Fields | undefined)?.[name], data)

const compare = (a: unknown, b: unknown): number => {
  if (a instanceof Time && b instanceof Time) return a.micros - b.micros
  return a === b ? 0 : String(a) < String(b) ? -1 : 1
}

const runQuery = (all: Document[], { where, orderBy, startAt, limit }: WireQuery): Document[] => {
  const filter = where?.fieldFilter
  // The first field that differs decides, and later fields only break ties.
  const order = (a: unknown[], b: unknown[]) =>
    orderBy.reduce(
      (sign, { direction }, i) => sign || compare(a[i], b[i]) * (direction === DESCENDING ? -1 : 1),
      0,
    )
  const start = startAt?.values.map(plainValue)
  return all
    .filter((document) => !filter || fieldOf(document, filter.field.fieldPath) === plainValue(filter.value))
    .map((document) => ({ document, place: orderBy.map(({ field }) => fieldOf(document, field.fieldPath)) }))
    .filter(({ place }) => !start || (startAt?.before ? order(place, start) >= 0 : order(place, start) > 0))
    .sort((a, b) => order(a.place, b.place))
    .slice(0, limit?.value)
    .map(({ document }) => document)
}
