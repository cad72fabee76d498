// A window with meetings in every state, and a simulated engine.
import type { MeetingView, VoiceProfileView } from '@pelmoria/contract'
import type { Answers, ApplicationPage } from './application-page'
import { accountView } from './records'
import { inRooms } from './room-page'

/**
 * The id also ends the title, which lets a test find a meeting by its id: "월요일" gives "회의록 ·
 * 2026-03-05 14:07 · 월요일". Months in `Date.UTC` count from 0, so 2 is March.
 */
export const meetingView = (id: string, more: Partial<MeetingView>): MeetingView => ({
  ...{ id, title: `회의록 · 2026-03-05 14:07 · ${id}`, status: 'done', source: 'mic', fileName: null },
  ...{ startedAt: Date.UTC(2026, 2, 5), durationSec: 720, captureGaps: 0, minutesPath: null, speakers: [] },
  ...{ error: null, hasAudio: true, notes: [], projectId: null },
  ...more,
})

/**
 * The speakers cover a name that was set, one given automatically and none at all. `n` counts from
 * 0 but the page counts from 1, so the unnamed speaker 2 appears as "화자 3" in the menu. The note
 * at second 192 falls just after its context line, which starts at 190.
 */
const DONE = meetingView('월요일', {
  minutesPath: '/회의록/월요일.md',
  speakers: [
    { n: 0, name: '앤', auto: false, profileId: 'ann', seconds: 300 },
    { n: 1, name: '벤', auto: true, profileId: 'ben', seconds: 240 },
    { n: 2, name: '', auto: false, profileId: null, seconds: 20 },
  ],
  notes: [
    {
      id: 'n',
      at: 192,
      text: '식빵 수량 확인',
      context: [{ speaker: '벤', start: 190, text: '식빵을 더 구워요' }],
    },
  ],
})

const PROFILES: VoiceProfileView[] = [
  { id: 'ann', name: '앤', isMe: true, samples: 3, meetings: 2, lastMeetingAt: DONE.startedAt },
  { id: 'ben', name: '벤', isMe: false, samples: 0, meetings: 0, lastMeetingAt: null },
]

/**
 * Shared by the answered and the failed question. Its 195 seconds match the end of the live line
 * below.
 */
const ASK = { question: '마감일이 언제였지?', askedAt: 0, upToSec: 195 }

/**
 * The times agree between answers: the line that starts at second 190 is 3 minutes and 10 seconds
 * in, hence "[03:10]" in the minutes.
 */
const ANSWERS: Answers = {
  'accounts.list': () => ({ accounts: [accountView()], auto: true }),
  'meeting.list': () => ({
    meetings: [
      DONE,
      meetingView('화요일', { status: 'failed', error: 'meeting_worker_exited:1' }),
      meetingView('수요일', { status: 'recording' }),
    ],
  }),
  'meeting.minutes': () => ({ markdown: `# ${DONE.title}\n\n**[03:10] 벤** 식빵을 더 구워요` }),
  'meeting.live': ({ id }) => ({
    meetingId: id,
    state: 'behind',
    lines: [{ start: 190, end: 195, text: '식빵을 더 구워요' }],
    asks: [
      { ...ASK, id: 'a', status: 'done', answer: '금요일이에요.' },
      { ...ASK, id: 'b', status: 'failed', answer: '답하지 못했어요' },
    ],
  }),
  'meeting.profiles': () => ({ profiles: PROFILES }),
  'meeting.models': () => ({
    models: [
      { id: 'segmentation', bytes: 6e6, state: 'ready', pct: null },
      { id: 'whisper', bytes: 1.6e9, state: 'missing', pct: null, error: '연결이 끊겼어요' },
      { id: 'meeting-stt-env', bytes: 25e7, state: 'missing', pct: null },
    ],
  }),
  'meeting.settings': () => ({ audioRetention: 'never', dir: '/data/meetings', totalBytes: 1_234_567_890 }),
}

/** Simulates a Meet call in the project's conversation. */
const IN_A_CALL = `pelmoriaShell.browser = { micKeys: async () => ['s1'], onState: () => () => {} }
pelmoriaShell.meetingTab = {}`

/**
 * Later spreads win, so a caller's answers replace the ones above, which replace those of the
 * rooms. Waiting for the heading makes sure that the meeting is open before a screen clicks on.
 */
const openMeeting = async (app: ApplicationPage, answers?: Answers) => {
  const page = await app.open({ ...inRooms(app), ...ANSWERS, ...answers }, { script: IN_A_CALL })
  await app.button('회의').click()
  await app.button(/월요일/).click()
  await page.getByRole('heading', { level: 1, name: DONE.title }).waitFor()
  return page
}

/**
 * Each key describes a screen, and its function returns the page once that screen has been
 * reached.
 */
export const MEETING_SCREENS = {
  'a meeting, with its bars and a speaker’s menu': async (app: ApplicationPage) => {
    // Only the speaker "벤" was named automatically. The click on "맞아요" leads to the menu, and the
    // wait for an item that names another speaker shows that it has opened.
    const page = await openMeeting(app)
    await app.button('맞아요').click()
    await page.getByRole('menuitem', { name: '화자 3과 같은 사람' }).waitFor()
    return page
  },

  'the rooms to share a meeting into': async (app: ApplicationPage) => {
    // Waits for a room's name inside the dialog, since the dialog alone could still be without its
    // rooms.
    const page = await openMeeting(app)
    await app.button('방에 올리기').click()
    await page.getByRole('dialog').getByText('빵집').waitFor()
    return page
  },

  'the settings of meetings': async (app: ApplicationPage) => {
    const page = await openMeeting(app)
    await app.button(/사용 중/).click()
    await app.button('이름 바꾸기').first().click()
    return page
  },
}
