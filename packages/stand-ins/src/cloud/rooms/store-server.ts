import { Server, ServerCredentials, type ServerDuplexStream, status } from '@grpc/grpc-js'
import type { Documents, Time, Write } from './documents'
import { serveListen } from './store-listen'
import { mayWrite } from './store-rules'
import { userOfIdToken } from './store-sign-in'
import { pathOf, plainFields, storeService, type WireWrite, wireTime, wireValue } from './store-wire'

type Stream = ServerDuplexStream<{ writes?: WireWrite[] }, object>

/** A simulated failure of the next commit that contains a message. */
type WriteFault =
  /** The commit is refused. */
  | 'refuse'
  /** The commit is applied, but the client gets an error that it does not retry. */
  | 'lose-answer'
  /** The commit is applied, but the connection drops before the reply, so the client sends it again. */
  | 'drop-line'

const endWithError = (stream: Stream, code: status, details = status[code]) =>
  void stream.emit('error', { code, details })

/** The document store: a gRPC service without TLS. */
export const startStore = async (documents: Documents) => {
  const streams = new Set<Stream>()
  const faults: WriteFault[] = []
  let offline = false

  const accept = (serve: (userId: string, stream: Stream) => void) => (stream: Stream) => {
    // Without a sign-in, the rules treat the client as a stranger.
    const userId =
      userOfIdToken(String(stream.metadata.get('authorization')[0]).replace(/^Bearer /, '')) ?? ''
    if (offline) return endWithError(stream, status.UNAVAILABLE)
    streams.add(stream)
    stream.on('close', () => streams.delete(stream)).on('end', () => stream.end())
    serve(userId, stream)
  }

  const commit = (userId: string, stream: Stream, sent: WireWrite[]) => {
    const time = documents.tick()
    const writes = sent.map((write) => plainWrite(write, time))
    const fault = writes.some(({ path }) => path.includes('/messages/')) ? faults.shift() : undefined
    if (fault === 'refuse' || !writes.every((write) => mayWrite(documents, userId, write))) {
      return endWithError(stream, status.PERMISSION_DENIED, 'Missing or insufficient permissions.')
    }
    if (writes.some(({ path }, i) => sent[i]?.currentDocument?.exists && !documents.get(path))) {
      return endWithError(stream, status.NOT_FOUND)
    }
    documents.commit(writes, time)
    if (fault)
      return endWithError(stream, fault === 'lose-answer' ? status.INVALID_ARGUMENT : status.UNAVAILABLE)
    const writeResults = sent.map(({ updateTransforms = [] }) => ({
      updateTime: wireTime(time),
      transformResults: updateTransforms.map(() => wireValue(time)),
    }))
    stream.write({ streamToken: Buffer.from(String(time.micros)), writeResults, commitTime: wireTime(time) })
  }

  /** The client's first message is a handshake. Only later ones contain writes. */
  const serveWrite = (userId: string, stream: Stream) =>
    stream.once('data', () => {
      stream.write({ streamId: '0', streamToken: Buffer.from('0') })
      stream.on('data', ({ writes }) => {
        if (writes && stream.writable) commit(userId, stream, writes)
      })
    })

  const server = new Server({ 'grpc.max_receive_message_length': 16 * 1024 * 1024 })
  server.addService(storeService(), {
    Listen: accept((userId, stream) => serveListen(documents, userId, stream)),
    Write: accept(serveWrite),
  })
  const port = await new Promise<number>((resolve, reject) =>
    server.bindAsync('127.0.0.1:0', ServerCredentials.createInsecure(), (error, bound) =>
      error ? reject(error) : resolve(bound),
    ),
  )
  server.start()
  const endAll = (code: status) => {
    for (const stream of streams) endWithError(stream, code)
  }

  return {
    host: `127.0.0.1:${port}`,
    /** Applies `fault` to the next commit that contains a message. Several calls affect several commits. */
    nextWrite: (fault: WriteFault): void => void faults.push(fault),
    /** While offline, every stream is closed at once. */
    setOffline(on: boolean): void {
      offline = on
      if (on) endAll(status.UNAVAILABLE)
    },
    refuseTokens: (): void => endAll(status.UNAUTHENTICATED),
    close: (): void => server.forceShutdown(),
  }
}

const plainWrite = (
  { update, updateMask, updateTransforms = [], ...write }: WireWrite,
  time: Time,
): Write => {
  if (!update) return { path: pathOf(write.delete ?? ''), data: null }
  const times = Object.fromEntries(updateTransforms.map(({ fieldPath }) => [fieldPath, time]))
  return {
    path: pathOf(update.name),
    data: { ...plainFields(update.fields), ...times },
    merge: Boolean(updateMask),
  }
}
