// A window whose person is in a team room. The engine and the room server are simulated.
import type {
  LiveRoomMessage,
  LiveWatch,
  Room,
  RoomApproval,
  RoomFn,
  RoomFnAnswer,
  RoomFnArgs,
  RoomLiveEvent,
  RoomMember,
} from '@pelmoria/contract'
import type { Answers, ApplicationPage } from './application-page'

type RoomAnswers = {
  [F in RoomFn]?: (args: RoomFnArgs<F>) => RoomFnAnswer<F> | Promise<RoomFnAnswer<F>>
}

/**
 * Takes one digit only: the last group of a UUID has twelve characters, and eleven of them are
 * written out here. userId(2) ends in 000000000002.
 */
const userId = (digit: number) => `00000000-0000-4000-8000-00000000000${digit}`
const [ME, BEN] = [userId(1), userId(2)]
const NOW = new Date().toISOString()

export const BAKERY: Room = { id: 'bakery', name: '빵집', members: 3, lastMessageAt: NOW }
export const PROJECT_ROOM: Room = {
  id: 'shop',
  name: '가게',
  repo: 'team/shop',
  members: 4,
  lastMessageAt: NOW,
}
export const MINUTES = {
  id: 'minutes',
  title: '월요일 회의',
  body: '## 정한 것\n\n- 식빵을 더 구워요',
  version: 1,
  createdBy: '벤',
  updatedAt: NOW,
  speakers: ['앤', '벤'],
}

/**
 * Covers the three states of a PC: on, off and none. The signed-in person has to stay first,
 * because `teammates` leaves that person out with `slice(1)`.
 */
const MEMBERS: RoomMember[] = [
  { userId: ME, name: '앤', auto: false, pc: { on: true } },
  { userId: BEN, name: '벤', auto: true, github: 'ben', pc: { on: false } },
  { userId: userId(3), name: '초롱', auto: false },
]

/**
 * The position gives the id, so these are card0, card1 and card2. `MESSAGES` refers to them
 * through `approvalId`, and `room_messages` returns the approvals themselves under the same ids.
 */
const CARDS = (
  [
    ['approved', BEN, '벤'],
    ['pending', BEN, '벤'],
    ['pending', ME, '앤'],
  ] as const
).map(
  ([status, callerUserId, callerName], place): RoomApproval => ({
    id: `card${place}`,
    localId: 'local',
    status,
    callerUserId,
    callerName,
    pcName: '노트북',
    summary: '메뉴판 고치기\nmenu.md',
  }),
)

const files = (name: string) => [{ name, size: 1_500_000, type: '', key: name }]

/**
 * The position gives the id here too, and `replyTo: 'm5'` relies on it: m5 is the AI's answer. An
 * entry added above that one shifts the ids, and the reply then points at another message. The
 * three cards become m7 to m9.
 */
const MESSAGES = (
  [
    { kind: 'system', author: null, body: '벤 님이 들어왔어요' },
    { body: '새 메뉴판은 https://shop.example/menu에 있어요\n**오늘** 안에 봐 주세요' },
    { images: 1, files: files('가격표.xlsx') },
    { kind: 'document', body: MINUTES.title, meta: { documentId: MINUTES.id } },
    { author: ME, body: '@AI 메뉴판을 정리해 줘' },
    { kind: 'ai', author: null, body: '정리했어요.', meta: { callerUserId: ME, callerName: '앤' } },
    { author: ME, body: 'AI가 만든 파일', replyTo: 'm5', files: files('메뉴판.pdf') },
    ...CARDS.map(({ id }) => ({ kind: 'approval', author: null, meta: { approvalId: id } })),
    { author: ME, body: '고마워요', pending: true },
  ] as Partial<LiveRoomMessage>[]
).map(
  (more, place): LiveRoomMessage => ({
    id: `m${place}`,
    roomId: BAKERY.id,
    kind: 'text',
    author: BEN,
    body: '',
    createdAt: NOW,
    replyTo: null,
    meta: null,
    ...more,
  }),
)

/**
 * Default answers, which a test replaces one by one through `server`. A function that is in
 * neither gets the result undefined.
 */
const ROOM_SERVER: RoomAnswers = {
  room_list: () => [BAKERY, PROJECT_ROOM],
  room_members: () => MEMBERS,
  // Returns only the approval rows, each with its whole approval. The texts, files and other kinds
  // reach the page through the live batch of `firstEvent`.
  room_messages: () =>
    CARDS.map((approval) => ({
      ...{ id: approval.id, roomId: BAKERY.id, body: '', createdAt: NOW, meta: {} },
      ...{ kind: 'approval', author: null, document: null, approval },
    })),
  teammates: () => MEMBERS.slice(1),
  document_list: () => [MINUTES],
  document_get: () => MINUTES,
}

/**
 * Repeats the watch's id in the event, which ties the event to the watch that asked for it.
 * Whatever is not messages, typing or presence gets the list of rooms.
 */
const firstEvent = (watch: string, { what }: LiveWatch): RoomLiveEvent => {
  if (what === 'messages') return { kind: 'batch', watch, messages: MESSAGES }
  if (what === 'typing') return { kind: 'typing', watch, userIds: [BEN] }
  if (what === 'presence') return { kind: 'presence', watch, online: [BEN] }
  return { kind: 'rooms', watch, rooms: [{ id: BAKERY.id, lastMessageAt: NOW, readAt: null, hasRead: true }] }
}

/** An engine with live rooms, in which the bakery has a message of every kind. */
export const inRooms = (app: ApplicationPage, server: RoomAnswers = {}): Answers => ({
  'rooms.me': () => ({ userId: ME, pcId: null }),
  'rooms.call': async ({ fn, args }) => ({
    result: await { ...ROOM_SERVER, ...server }[fn]?.(args as never),
  }),
  'rooms.live.status': () => ({ on: true, directText: true, files: true }),
  'rooms.live.watch': async ({ watch, ...what }) => {
    // The first event is told before the call is answered, so a watch has its data without a
    // further step of the test.
    await app.tell({ type: 'rooms.live', event: firstEvent(watch, what) })
    return { ok: true }
  },
})

export const openTeamChat = async (app: ApplicationPage, server?: RoomAnswers) => {
  const page = await app.open(inRooms(app, server))
  await app.button(/^팀 채팅/).click()
  return page
}

export const openRoom = async (app: ApplicationPage, server?: RoomAnswers) => {
  const page = await openTeamChat(app, server)
  await enterRoom(app)
  return page
}

/**
 * Takes no answers, since it reloads the page that is already open. The reload loses the place in
 * the app, so the way to the room is clicked again.
 */
export const reopenRoom = async (app: ApplicationPage) => {
  await app.page.reload()
  await app.button(/^팀 채팅/).click()
  await enterRoom(app)
}

const enterRoom = async (app: ApplicationPage) => {
  await app.button(/^빵집/).click()
  await app.button('크게 보기').click()
  // The room first opens in a dialog. Without this wait a test could still find the dialog's
  // elements beside those of the large view.
  await app.page.getByRole('dialog').waitFor({ state: 'detached' })
}
