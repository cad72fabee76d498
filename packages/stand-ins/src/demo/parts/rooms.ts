/*
 * Fills a team room and keeps a simulated teammate online in it. Starting creates the room with
 * two greetings and a shared plan, and stores its id in a module variable. The teammate's host
 * reads that id to watch the room and to reply, so the programs must start after the room exists.
 */
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { clientMessageId, mentionsAi } from '@pelmoria/contract'
import type { DemoPart } from '../demo-part'
import { demoCloud, signedInHost } from './cloud'

const TEAMMATE = { email: 'seoyeon@example.com', name: '서연' }
const ROOM = '빵집 식구들'
const GREETINGS = [
  '어서 와요! 주말 준비는 이 방에서 이야기해요.',
  '막히는 게 있으면 AI를 불러 물어봐도 돼요.',
]
const REPLIES = ['좋아요, 그렇게 해요!', '확인했어요. 반죽 올리고 다시 볼게요.', '고마워요 🥐']
const TYPES_FOR_MS = 1500
const PLAN = '## 토요일\n\n- 소금빵 120개\n- 크루아상 80개\n\n## 더 살 것\n\n- 버터 10kg\n'

let roomId = ''

/**
 * A teammate with an account and a relay host of her own. She is online and answers the person, except calls to the AI.
 */
const startTeammate = async (home: string) => {
  // Both handlers are registered before the host starts, so they are in place for its first live
  // signal.
  const { accounts } = demoCloud()
  const host = await signedInHost(path.join(home, 'teammate'), '서연 노트북', TEAMMATE.email)
  const { live } = host.rooms
  const answered = new Set<string>()

  const reply = async () => {
    // The message was added to the set before this runs, so the first one has size 1 and takes
    // reply 0. The fourth takes reply 0 again.
    const body = REPLIES[(answered.size - 1) % REPLIES.length] ?? ''
    live?.typing(roomId, true)
    await sleep(TYPES_FOR_MS)
    await live?.send(roomId, body, clientMessageId())
  }
  live?.onLive((on) => on && live.watch('room', { what: 'messages', roomId }))
  live?.onEvent((event) => {
    const last = event.kind === 'batch' ? event.messages.at(-1) : undefined
    // Only the person's own messages pass, so the teammate never answers herself. The set of ids
    // stops a second reply when the same message arrives again. Just the last message of a batch
    // counts, so several at once get one reply.
    if (last?.author !== accounts.user().userId || mentionsAi(last.body) || answered.has(last.id)) return
    answered.add(last.id)
    reply().catch((error) => console.error(`${TEAMMATE.name} could not answer:`, error))
  })
  await host.start()
  return () => host.stop()
}

/** A team room with a teammate in it. */
export const rooms: DemoPart = {
  hints: [
    `Open the team room "${ROOM}": ${TEAMMATE.name} answers what you write. Send a picture or a file, or edit her document.`,
  ],
  async start() {
    const cloud = demoCloud()
    const { email, name } = TEAMMATE
    Object.assign(cloud.settings.names, { [email]: name, [cloud.settings.signsIn]: '사장님' })
    roomId = cloud.rooms.create(ROOM, cloud.settings.signsIn, email)
    for (const body of GREETINGS) cloud.rooms.call(email, 'room_send', { room: roomId, body })
    const plan = {
      title: '주말 준비',
      body: PLAN,
      speakers: [name],
      source_pc: null,
      kind: 'minutes' as const,
    }
    cloud.rooms.call(email, 'document_share', { room: roomId, ...plan })
    return {}
  },
  startPrograms({ home }) {
    // A failed start is logged and resolves to undefined, so stopping then has nothing to do.
    // Stopping waits for a start that is still under way, so the host is not left running.
    const started = startTeammate(home).catch((error) =>
      console.error(`${TEAMMATE.name} did not come online:`, error),
    )
    return async () => (await started)?.()
  },
}
