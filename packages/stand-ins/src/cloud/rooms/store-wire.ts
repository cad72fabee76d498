// The part of the document store's gRPC protocol that its client library uses, and conversions of its values.
import type { ServiceDefinition } from '@grpc/grpc-js'
import { fromJSON } from '@grpc/proto-loader'
import protobuf from 'protobufjs'
import type { Fields } from '../http'
import { Time } from './documents'

/**
 * Parsed at run time by `storeService`. Protobuf sends field numbers and wire types but no message
 * names, so short names such as `Time` and `Int` work with the client, while a changed number
 * would not. The package, service and method names do count, because they form the gRPC path. Enum
 * fields such as `op` can be plain int32, which has the same encoding. A decoder skips field
 * numbers that are not declared here.
 */
const PROTOCOL = `syntax = "proto3"; package google.firestore.v1;
message Time { int64 seconds = 1; int32 nanos = 2; }
message Int { int32 value = 1; }
message Status { int32 code = 1; string message = 2; }
message Value { oneof kind { int32 nullValue = 11; bool booleanValue = 1; int64 integerValue = 2; double doubleValue = 3;
  Time timestampValue = 10; string stringValue = 17; bytes bytesValue = 18; string referenceValue = 5;
  ArrayValue arrayValue = 9; MapValue mapValue = 6; } }
message ArrayValue { repeated Value values = 1; }
message MapValue { map<string, Value> fields = 1; }
message Document { string name = 1; map<string, Value> fields = 2; Time createTime = 3; Time updateTime = 4; }
message Mask { repeated string fieldPaths = 1; }
message Precondition { oneof is { bool exists = 1; Time updateTime = 2; } }
message FieldTransform { string fieldPath = 1; oneof to { int32 setToServerValue = 2; } }
message WriteOp { oneof op { Document update = 1; string delete = 2; } Mask updateMask = 3;
  repeated FieldTransform updateTransforms = 7; Precondition currentDocument = 4; }
message WriteResult { Time updateTime = 1; repeated Value transformResults = 2; }
message WriteRequest { string database = 1; string streamId = 2; repeated WriteOp writes = 3; bytes streamToken = 4; }
message WriteResponse { string streamId = 1; bytes streamToken = 2; repeated WriteResult writeResults = 3; Time commitTime = 4; }
message Field { string fieldPath = 2; }
message Order { Field field = 1; int32 direction = 2; }
message From { string collectionId = 2; }
message FieldFilter { Field field = 1; int32 op = 2; Value value = 3; }
message Filter { oneof kind { FieldFilter fieldFilter = 2; } }
message Cursor { repeated Value values = 1; bool before = 2; }
message StructuredQuery { repeated From from = 2; Filter where = 3; repeated Order orderBy = 4; Cursor startAt = 7; Int limit = 5; }
message QueryTarget { string parent = 1; StructuredQuery structuredQuery = 2; }
message DocumentsTarget { repeated string documents = 2; }
message Target { QueryTarget query = 2; DocumentsTarget documents = 3; int32 targetId = 5; }
message ListenRequest { string database = 1; Target addTarget = 2; int32 removeTarget = 3; }
message TargetChange { int32 targetChangeType = 1; repeated int32 targetIds = 2; Status cause = 3; bytes resumeToken = 4; Time readTime = 6; }
message DocumentChange { Document document = 1; repeated int32 targetIds = 5; repeated int32 removedTargetIds = 6; }
message DocumentDelete { string document = 1; Time readTime = 4; repeated int32 removedTargetIds = 6; }
message ListenResponse { oneof kind { TargetChange targetChange = 2; DocumentChange documentChange = 3; DocumentDelete documentDelete = 4; } }
service Firestore {
  rpc Listen (stream ListenRequest) returns (stream ListenResponse);
  rpc Write (stream WriteRequest) returns (stream WriteResponse);
}`

/** The gRPC service definition of the document store. */
export const storeService = () =>
  fromJSON(protobuf.parse(PROTOCOL).root.toJSON(), { longs: Number })[
    'google.firestore.v1.Firestore'
  ] as ServiceDefinition

export const PROJECT_ID = 'stand-in'
const ROOT = `projects/${PROJECT_ID}/databases/(default)/documents`

export const nameOf = (path: string): string => `${ROOT}/${path}`
/**
 * The inverse of `nameOf`. It cuts by length without comparing the prefix, so pass only names
 * under `ROOT`; the extra 1 is the slash.
 */
export const pathOf = (name: string): string => name.slice(ROOT.length + 1)

/**
 * Both parts are optional because proto3 does not send a zero outside a oneof, and the loader is
 * not asked to fill in defaults.
 */
interface WireTime {
  seconds?: number
  nanos?: number
}

/**
 * Mirrors the oneof in `Value`: one key is set, and which one it is tells the type.
 */
interface WireValue {
  nullValue?: number
  booleanValue?: boolean
  /**
   * A number and not a string or Long object, because `storeService` loads int64 with `longs:
   * Number`. Beyond 2^53 such a number is no longer exact.
   */
  integerValue?: number
  doubleValue?: number
  timestampValue?: WireTime
  stringValue?: string
  bytesValue?: Buffer
  referenceValue?: string
  arrayValue?: { values?: WireValue[] }
  mapValue?: { fields?: WireFields }
}
type WireFields = Record<string, WireValue>

/**
 * `update` and `delete` exclude each other, as they share a oneof. Both identify the document by
 * its full name, not by its path.
 */
export interface WireWrite {
  update?: { name: string; fields?: WireFields }
  delete?: string
  updateMask?: object
  /** The only transform in use: the server's time. */
  updateTransforms?: { fieldPath: string }[]
  currentDocument?: { exists?: boolean }
}

export interface WireQuery {
  from: { collectionId: string }[]
  /** The only operator in use is equality. */
  where?: { fieldFilter: { field: { fieldPath: string }; value: WireValue } }
  orderBy: { field: { fieldPath: string }; direction: number }[]
  /**
   * The values belong to the entries of `orderBy` by position.
   */
  startAt?: { values: WireValue[]; before?: boolean }
  /**
   * Wrapped in a message so that a missing limit differs from a limit of 0.
   */
  limit?: { value: number }
}

export interface WireTarget {
  targetId: number
  query?: { parent: string; structuredQuery: WireQuery }
  documents?: { documents: string[] }
}

/**
 * Splits microseconds into whole seconds and the rest in nanoseconds: 1,500,250 becomes 1 second
 * and 500,250,000 nanoseconds. This holds for times from 1970 on, since `%` keeps the sign of a
 * negative number.
 */
export const wireTime = ({ micros }: Time): WireTime => ({
  seconds: Math.floor(micros / 1e6),
  nanos: (micros % 1e6) * 1000,
})

const mapValues = <From, To>(record: Record<string, From>, convert: (value: From) => To) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, convert(value)]))

export const wireFields = (data: Fields): WireFields => mapValues(data, wireValue)
/**
 * An empty map is missing from a decoded message, so the default turns it into an empty record.
 */
export const plainFields = (fields: WireFields = {}): Fields => mapValues(fields, plainValue)

/**
 * Picks the kind by the value's JavaScript type and recurses through arrays and, with
 * `wireFields`, through objects. It creates no `referenceValue`: a reference that `plainValue` has
 * turned into a path goes back as a string.
 */
export const wireValue = (value: unknown): WireValue => {
  if (value === null || value === undefined) return { nullValue: 0 }
  if (typeof value === 'boolean') return { booleanValue: value }
  if (typeof value === 'string') return { stringValue: value }
  // 3 and 3.0 are the same number here and become an integer; 3.5, NaN and Infinity become
  // doubles.
  if (typeof value === 'number')
    return Number.isInteger(value) ? { integerValue: value } : { doubleValue: value }
  // Times, buffers and arrays are objects too, so these checks must stay before the last line,
  // which would turn them into maps.
  if (value instanceof Time) return { timestampValue: wireTime(value) }
  if (Buffer.isBuffer(value)) return { bytesValue: value }
  if (Array.isArray(value)) return { arrayValue: { values: value.map(wireValue) } }
  return { mapValue: { fields: wireFields(value as Fields) } }
}

/**
 * The way back from `wireValue`. An array or map without content arrives without its inner key and
 * becomes `[]` or `{}`.
 */
export const plainValue = (value: WireValue): unknown => {
  const { timestampValue: time, arrayValue, mapValue, referenceValue } = value
  // Drops what is finer than a microsecond: 1,999 nanoseconds count as 1 microsecond.
  if (time) return new Time((time.seconds ?? 0) * 1e6 + Math.floor((time.nanos ?? 0) / 1000))
  if (arrayValue) return (arrayValue.values ?? []).map(plainValue)
  if (mapValue) return plainFields(mapValue.fields)
  if (referenceValue) return pathOf(referenceValue)
  // `??` and not `||`, so that false, 0 and an empty string survive. A `nullValue` matches none of
  // these and ends as null.
  return (
    value.booleanValue ??
    value.integerValue ??
    value.doubleValue ??
    value.stringValue ??
    value.bytesValue ??
    null
  )
}
