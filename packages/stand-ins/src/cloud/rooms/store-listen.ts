/*
 * Keeps the targets of one client's stream up to date. A new target gets its full result at once.
 * After that, each commit that affects a target makes `update` read it again and send only the
 * differences from the `sent` set. A closing message without target ids then tells the client that
 * the state is consistent.
 */
import { type ServerDuplexStream, status } from '@grpc/grpc-js'
import type { Document, Documents } from './documents'
import { affects, readTarget } from './store-targets'
import { nameOf, pathOf, type WireTarget, wireFields, wireTime } from './store-wire'

type ListenStream = ServerDuplexStream<{ addTarget?: WireTarget; removeTarget?: number }, object>

/**
 * The values of `targetChangeType` in the protocol, so the numbers must not change.
 */
const [SETTLED, ADDED, REMOVED, CURRENT, RESET] = [0, 1, 2, 3, 4]

/**
 * Sends one client all changes to the documents that it listens to. The client library also uses this stream for single
 * reads.
 */
export const serveListen = (documents: Documents, userId: string, stream: ListenStream): void => {
  /** Each target, with the documents that were last sent for it. */
  const targets = new Map<number, { target: WireTarget; sent: Set<Document> }>()

  const sendTargetChange = (targetChangeType: number, targetIds: number[], more = {}) =>
    stream.write({ targetChange: { targetChangeType, targetIds, ...more } })
  const resumePoint = () => {
    const time = documents.tick()
    return { resumeToken: Buffer.from(String(time.micros)), readTime: wireTime(time) }
  }
  const sendDocument = ({ path, data, created, updated }: Document, ids: object) => {
    const document = {
      name: nameOf(path),
      fields: wireFields(data),
      createTime: wireTime(created),
      updateTime: wireTime(updated),
    }
    stream.write({ documentChange: { document, ...ids } })
  }
  const sendRemoval = (path: string, id: number) =>
    stream.write({
      documentDelete: { document: nameOf(path), readTime: resumePoint().readTime, removedTargetIds: [id] },
    })

  /** Sends the differences since the last update; returns whether there were any. */
  const update = (target: WireTarget, sent: Set<Document>): boolean => {
    const id = target.targetId
    const found = readTarget(documents, userId, target)
    // Null means that access was refused, while an empty list is a valid result. This also ends a
    // running target when its user loses access, for example by leaving the room.
    if (!found) {
      targets.delete(id)
      sendTargetChange(REMOVED, [id], {
        cause: { code: status.PERMISSION_DENIED, message: 'Missing or insufficient permissions.' },
      })
      return false
    }
    const paths = new Set(found.map(({ path }) => path))
    // Compares objects, not contents: a document counts as changed when the store holds another
    // object for it. `gone` compares paths, so a changed document is not also reported as removed.
    // If A and B were sent and the result is now a new A and C, then A and C are sent and B is
    // removed.
    const changed = found.filter((document) => !sent.has(document))
    const gone = [...sent].filter(({ path }) => !paths.has(path))
    for (const document of changed) sendDocument(document, { targetIds: [id] })
    for (const { path } of gone) {
      // The document may still exist and only have left the result, for example because of the
      // query's limit. Only a deleted one is reported as deleted.
      const existing = documents.get(path)
      if (existing) sendDocument(existing, { removedTargetIds: [id] })
      else sendRemoval(path, id)
    }
    targets.set(id, { target, sent: new Set(found) })
    return changed.length + gone.length > 0
  }

  const add = (target: WireTarget) => {
    const id = target.targetId
    sendTargetChange(ADDED, [id])
    // a reconnecting client gets everything again, and forgets documents that were deleted meanwhile
    sendTargetChange(RESET, [id])
    update(target, new Set())
    if (!targets.has(id)) return // access was denied, and `update` has removed the target
    // Named documents that do not exist are missing from the result without a trace. The client
    // must be told, or a single read of one would get no answer.
    for (const path of target.documents?.documents.map(pathOf) ?? [])
      if (!documents.get(path)) sendRemoval(path, id)
    sendTargetChange(CURRENT, [id], resumePoint())
    sendTargetChange(SETTLED, [], resumePoint())
  }

  stream.on('data', ({ addTarget, removeTarget }) => {
    if (!stream.writable) return
    if (addTarget) add(addTarget)
    else if (targets.delete(removeTarget)) sendTargetChange(REMOVED, [removeTarget])
  })
  const stop = documents.onCommit((paths) => {
    if (!stream.writable) return
    // The filter does the sending, through `update`. The targets are copied into an array first,
    // because `update` changes the map.
    const changed = [...targets.values()].filter(
      ({ target, sent }) => paths.some((path) => affects(target, path)) && update(target, sent),
    )
    if (changed.length > 0) sendTargetChange(SETTLED, [], resumePoint())
  })
  // Without this, the store would keep calling the listener of a closed stream.
  stream.on('close', stop)
}
