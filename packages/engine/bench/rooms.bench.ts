// Sends a message from one engine to another through the stand-in cloud, in a room whose live page is full.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { deleteApp, initializeApp } from '@firebase/app'
import { connectAuthEmulator, initializeAuth, signInWithCustomToken } from '@firebase/auth'
import * as kit from '@firebase/firestore'
import { clientMessageId } from '@pelmoria/contract'
import { startCloud } from '@pelmoria/stand-ins/cloud'
import { createEngine } from '../src/assembly/create-engine'
import { createRoomLive, createRoomServer } from '../src/rooms'
import { NO_AGENT_JOBS } from '../testing/no-agent-jobs'

const BODY = '내일 아침 반죽은 여섯 시에 시작해요.'
/**
 * Each load of this file makes a folder of its own. An exit listener can only do synchronous work,
 * hence `rmSync`.
 */
const root = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(root, { recursive: true, force: true }))

const cloud = await startCloud({ liveRooms: true, record: false })
const { roomEmulators: emulators } = cloud.config
const firebase = { apiKey: 'key', projectId: 'stand-in', databaseURL: null }
const stops: (() => unknown)[] = []
export const close = async () => {
  // Stops run one at a time in the order in which the clients pushed them, so an engine's live
  // connection ends before the engine does. The cloud closes last, because the clients are still
  // connected to it until then.
  for (const stop of stops) await stop()
  await cloud.close()
}

const fullRoom = (writer: string, reader: string) => {
  const room = cloud.rooms.create('빵집', writer, reader)
  // The count equals `limitToLast(100)` in `bareClient`, so each measured message also pushes the
  // oldest one out of the query's window.
  for (let count = 0; count < 100; count++) cloud.rooms.call(writer, 'room_send', { room, body: BODY })
  return room
}

/**
 * Subscribes one person to a room, and calls `newest` with the id of its newest message. Resolves with a function that
 * sends a message.
 */
type Client = (
  email: string,
  roomId: string,
  newest: (id?: string) => void,
) => Promise<(id: string) => unknown>

const engineClient: Client = async (email, roomId, newest) => {
  const { userId } = cloud.accounts.user(email)
  const live = createRoomLive({
    userId: () => userId,
    config: async () => ({ firebase, rooms: { directText: true, files: false } }),
    token: async () => ({ token: cloud.rooms.customTokens.issue(userId).token, userId }),
    emulators,
    log: console.warn,
  })
  // Each `rpc` answers null, so only `live` can reach the cloud from this room server.
  const roomServer = createRoomServer({ rpc: async () => null, userId: () => userId, pcId: () => null, live })
  // A folder per user keeps the writer's engine and the reader's engine apart, although both run
  // in this process.
  const dataDir = path.join(root, userId)
  const network = { bin: path.join(root, 'none'), home: path.join(root, 'none') }
  const deps = { zunDir: dataDir, userConfigDir: dataDir, network, agentJobs: NO_AGENT_JOBS, roomServer }
  const engine = createEngine({ dataDir, pcId: 'pc', deps })
  stops.push(live.stop, () => engine.stop())
  // Registered before the watch starts, so the first batch is not missed. An empty batch passes
  // undefined, which never equals the id that a measurement waits for.
  engine.onEvent((event) => {
    if (event.type === 'rooms.live' && event.event.kind === 'batch') newest(event.event.messages.at(-1)?.id)
  })
  // The listener is set before `refresh`, so a connection that comes up quickly still resolves the
  // promise. The room is watched only once the connection is live.
  await new Promise((running) => {
    live.onLive(running)
    live.refresh()
  })
  await engine.call('rooms.live.watch', { watch: 'page', what: 'messages', roomId })
  return (id) => engine.call('rooms.live.send', { roomId, id, body: BODY })
}

/** The same batch and query with the bare client library. */
const bareClient: Client = async (email, roomId, newest) => {
  const { userId } = cloud.accounts.user(email)
  // The email is the app's name. Two apps in one process need different names to have separate
  // sign-ins and connections.
  const app = initializeApp({ apiKey: firebase.apiKey, projectId: firebase.projectId }, email)
  stops.push(() => deleteApp(app))
  const auth = initializeAuth(app)
  // Both emulators have to be connected before the first request, so the sign-in comes after them.
  connectAuthEmulator(auth, `http://${emulators.auth}`, { disableWarnings: true })
  const db = kit.getFirestore(app)
  kit.connectFirestoreEmulator(db, '127.0.0.1', Number(emulators.store.split(':')[1]))
  await signInWithCustomToken(auth, cloud.rooms.customTokens.issue(userId).token)

  const room = kit.doc(db, 'rooms', roomId)
  // `limitToLast` needs an explicit order. The document id decides between messages with the same
  // `createdAt`, and the ascending order puts the newest message last, where `docs.at(-1)` takes
  // it.
  const order = [kit.orderBy('createdAt'), kit.orderBy(kit.documentId()), kit.limitToLast(100)]
  kit.onSnapshot(kit.query(kit.collection(room, 'messages'), ...order), ({ docs }) => newest(docs.at(-1)?.id))
  // This is a placeholder that the server replaces at each commit, not a time. One value can
  // therefore serve all messages, and the three writes of a batch get the same time.
  const now = kit.serverTimestamp()
  return (id) =>
    kit
      .writeBatch(db)
      .set(kit.doc(room, 'messages', id), { kind: 'text', author: userId, body: BODY, createdAt: now })
      .update(room, { lastMessageAt: now })
      .set(kit.doc(room, 'reads', userId), { at: now, messageId: id })
      .commit()
}

/** Returns a task that sends a message, and measures the milliseconds until the other side has received it. */
const conversation = async (client: Client, writer: string, reader: string) => {
  const roomId = fullRoom(writer, reader)
  // The reader's callback looks this variable up at each event, so every message can put its own
  // function here. Until the first message, events do nothing.
  let arrived = (_id?: string) => {}
  // The writer subscribes too, but its news is ignored: Firestore shows a client its own write
  // before the server has confirmed it, so only the reader's event proves a delivery.
  const send = await client(writer, roomId, () => {})
  await client(reader, roomId, (id) => arrived(id))
  return async () => {
    const id = clientMessageId()
    const start = performance.now()
    await new Promise<void>((resolve) => {
      // Set before `send`, so that a fast delivery finds it. Events with another id, such as the
      // first page of the room, do not end the measurement.
      arrived = (newest) => newest === id && resolve()
      send(id)
    })
    // Taken before the pause below, so those 30 ms are not part of the result.
    const ms = performance.now() - start
    // lets follow-up work finish, so that it does not count for the next message
    await new Promise((quiet) => setTimeout(quiet, 30))
    return ms
  }
}

const throughEngines = await conversation(engineClient, 'a@example.com', 'b@example.com')
const throughKit = await conversation(bareClient, 'c@example.com', 'd@example.com')

export default {
  "from one engine's send to the other's event, against the bare kit": {
    aim: 1.5,
    run: throughEngines,
    against: throughKit,
  },
}
