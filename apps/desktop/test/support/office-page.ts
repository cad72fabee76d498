/*
 * Builds an office view from seats, tables and rooms, and opens the office page on it with one
 * simulated conversation history. Small builders fill in the defaults, and `officeView` adds the
 * user's own room and derives the counts and the team. The times hang on one fixed moment instead
 * of the clock.
 */
import type { OfficeRoom, OfficeSeat, OfficeTable, OfficeView, SeatState } from '@pelmoria/contract'
import type { ApplicationPage } from './application-page'
import { conversation, message } from './records'
import { inRooms } from './room-page'

const NOW = 1_700_000_000_000

/**
 * The title doubles as the key, so a seat without a title has the key null.
 */
const officeSeat = (
  state: SeatState,
  title: string | null = null,
  more?: Partial<OfficeSeat>,
): OfficeSeat => ({
  key: title,
  title,
  state,
  helper: null,
  ask: null,
  updatedAt: NOW,
  ...more,
})

const officeTable = (name: string, seats: OfficeSeat[], more = 0): OfficeTable => ({
  id: name,
  name,
  seats,
  more,
  hidden: false,
})

const officeRoom = (person: string, machine: string, more: Partial<OfficeRoom>): OfficeRoom => ({
  id: machine,
  person,
  machine,
  mine: false,
  state: 'on',
  lastSeen: null,
  tables: [],
  ...more,
})

/**
 * Counts the seats of every room, including those of teammates, but not the extra ones that a
 * table states only as the number `more`. The busy office below comes to 4 working, 1 approval, 3
 * idle and 1 error. Without other rooms there is no team.
 */
const officeView = (tables: OfficeTable[], others: OfficeRoom[] = []): OfficeView => {
  const rooms = [officeRoom('나', '노트북', { id: 'me', mine: true, tables }), ...others]
  const counts = { working: 0, approval: 0, idle: 0, error: 0 }
  for (const { seats } of rooms.flatMap((room) => room.tables)) for (const { state } of seats) counts[state]++
  return {
    rooms,
    team: others.length > 0 ? '동네 빵집' : null,
    counts,
    at: NOW,
    hiddenRoom: false,
    hiddenProjects: [],
  }
}

/**
 * The waiting seat and the approval in the history share this command, so both show the same
 * request.
 */
const ASK = 'cp 가격표.md 새 가격표.md'

export const BUSY_OFFICE = officeView(
  [
    officeTable(
      '가게',
      [
        officeSeat('approval', '가격표 고치기', { ask: ASK }),
        officeSeat('error', '주문 받기'),
        officeSeat('working', '메뉴 사진', { helper: 'codex' }),
        officeSeat('working', '새 간판'),
        officeSeat('idle', '영업 시간'),
      ],
      3,
    ),
    officeTable('bakery-homepage', [officeSeat('working', '첫 화면'), officeSeat('idle', '오시는 길')]),
  ],
  [
    officeRoom('민지', 'minji-pc', {
      tables: [officeTable('재고', [officeSeat('working'), officeSeat('idle')], 1)],
    }),
    officeRoom('준호', 'junho-pc', { state: 'off', lastSeen: NOW - 7_200_000 }),
  ],
)

/** Opens the office of a team, with a seat in every state and a lounge. */
export const openOffice = async (app: ApplicationPage) => {
  // The history answers for whichever key is asked and puts that key into the approval, so any
  // seat opens the same conversation.
  const page = await app.open({
    ...inRooms(app),
    'office.view': () => BUSY_OFFICE,
    'session.history': ({ key }) =>
      conversation({
        key,
        messages: [message({ role: 'assistant', text: '가격을 다시 셌어요' })],
        approvals: [
          {
            id: 'a1',
            sessionKey: key,
            tool: 'Bash',
            summary: ASK,
            input: { command: ASK },
            status: 'pending',
          },
        ],
      }),
  })
  // The 1 in the label matches the single seat that waits for approval.
  await app.button('오피스 승인 1').click()
  await page.getByRole('region', { name: '라운지 · 팀 방' }).waitFor()
  return page
}
