/*
 * Sends one node to another PC of the account and waits for its result. The request is sealed for
 * that PC's key, announced to the cloud and uploaded in parts; `followJob` then tracks the job
 * until it returns the result. Failures up to the end of the upload are turned into texts for the
 * person.
 */
import { randomUUID } from 'node:crypto'
import type { RemoteNodeCall, RemoteResult } from '../run/run-options'
import { followJob, type SenderDeps } from './follow-job'
import type { PcJobPeer } from './pc-job-server'
import { REMOTE_COPY } from './texts'
import { partCount, sendParts } from './transfer'

/** Runs nodes on the person's other PCs. */
export const remoteExecutor =
  (deps: SenderDeps) =>
  async (call: RemoteNodeCall): Promise<RemoteResult> => {
    const { server, log } = deps
    const { signal, note, node, inputs, force, graph, by, estimateUsd } = call
    const { me, peer } = await findPeer(deps, call.pc)
    const id = randomUUID()
    const { box, nonce } = await server.wire('sealRequest', {
      request: {
        ...{ v: 1, job: id, from: me, to: peer.id },
        node: { id: node.id, kind: node.kind, params: node.params, ...(node.model && { model: node.model }) },
        ...{ inputs, force, graph, by, estimateUsd },
      },
      peer: peer.publicKeyB64,
    })
    // Nothing has reached the cloud yet, so there is no job to clean up.
    if (signal.aborted) throw new Error(REMOTE_COPY.cancelled)

    const parts = partCount(box)
    try {
      // This must come before `send`, since it closes the jobs that an earlier process left open.
      await server.restart()
      await server.send({ id, toPc: peer.id, nonce, parts })
      await sendParts(server, { id, side: 'req', box }, { clock: deps.clock, signal })
    } catch (error) {
      // Errors of both cleanup calls are swallowed, so that the person sees the reason for the
      // failed upload.
      await server.cancel(id).catch(() => {}) // the request may never have reached the cloud
      await server.close(id).catch(() => {})
      // An abort also makes the upload throw, so it is checked before the error is read as a
      // failure.
      if (signal.aborted) throw new Error(REMOTE_COPY.cancelled)
      const busy = String(error).includes('rate_limited')
      throw new Error(busy ? REMOTE_COPY.busy : REMOTE_COPY.sendFailed(peer.name))
    }
    log('image.remote.sent', null, { job: id, to: peer.id, parts })
    note(REMOTE_COPY.sent(peer.name), peer.name)
    const result = await followJob(deps, { id, peer, call })
    log('image.remote.done', null, { job: id, images: result.images.length, costUsd: result.costUsd })
    return result
  }

/**
 * A missing account id and a failed PC list give the same signed-out message. This PC itself is
 * never accepted as the target.
 */
const findPeer = async ({ server }: SenderDeps, pc: string): Promise<{ me: string; peer: PcJobPeer }> => {
  const me = server.me()?.pcId
  const pcs = me && (await server.pcs().catch(() => undefined))
  if (!me || !pcs) throw new Error(REMOTE_COPY.signedOut)
  const peer = pcs.find(({ id }) => id === pc && id !== me)
  if (!peer) throw new Error(REMOTE_COPY.unknownPc)
  return { me, peer }
}
