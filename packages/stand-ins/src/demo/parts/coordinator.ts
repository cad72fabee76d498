import type { DemoPart, Step } from '../demo-part'

const TOOL = 'mcp__pelmoria-coordinator__'

const THREADS = [
  {
    title: '안내문 쓰기',
    task: '봄 신메뉴 안내문을 한 줄로 써 주세요.',
    answer: '안내문: "봄을 구웠어요. 딸기 크루아상이 나왔습니다."',
    pause: 2000,
  },
  {
    title: '가격 제안',
    task: '딸기 크루아상의 가격을 제안해 주세요.',
    answer: '딸기 크루아상은 4,500원이 알맞아요.',
    pause: 5000,
  },
]

const ALL_REPORTED = '맡긴 일이 모두 끝났어요.'

/**
 * The first tool result is the list of threads. Reads each report that is marked as unread there, then summarises them.
 */
const readReports: Step = ({ results: [list = '', ...reports] }) => {
  const unread = [...list.matchAll(/"thread":"(\w+)"(?:(?!"thread").)*"unread_reports":[1-9]/g)]
  const thread = unread[reports.length]?.[1]
  if (thread) return { tool: `${TOOL}thread_report`, input: { thread } }
  const heard = THREADS.filter(({ answer }) => reports.some((report) => report.includes(answer)))
  if (heard.length === 0) return '새로 온 보고는 없어요.'
  return [
    '스레드의 보고를 읽었어요.',
    ...heard.map(({ title, answer }) => `**${title}** — ${answer}`),
    /"state":"(working|waiting|slot)"/.test(list) ? '나머지는 끝나는 대로 알려 드릴게요.' : ALL_REPORTED,
  ].join('\n\n')
}

/** The sample project's manager. It starts at its scheduled hours and asks one question. */
const manage: Step[] = [
  { tool: `${TOOL}pm_inbox`, input: {} },
  ({ results: [inbox = ''] }) =>
    inbox.includes('"question"')
      ? '받은편지함을 읽었어요. 새로 물을 것은 없어요.'
      : {
          tool: `${TOOL}owner_ask`,
          input: { question: '봄 신메뉴를 언제 낼까요?', options: ['다음 주 월요일', '다음 달 1일'] },
        },
  '신메뉴를 낼 날짜를 결정함에 올렸어요.',
]

/** A conversation that gives work to threads and receives their reports. */
export const coordinator: DemoPart = {
  hints: [
    'Leave a card unanswered and open "결정함" in the sidebar: answer it there, or put it off.',
    'Switch to "레이더" at the head of a chat while threads work, and pick a point.',
  ],
  scenes: [
    {
      sentence: '신메뉴 준비를 나눠서 해 줘',
      shows: 'threads and their reports, in a project',
      steps: [
        ...THREADS.map(({ title, task }) => ({ tool: `${TOOL}thread_start`, input: { title, task } })),
        '스레드 두 개에 맡겼어요. 끝나는 대로 알려 드릴게요.',
      ],
      prompts: {
        ...Object.fromEntries(THREADS.map(({ task, pause, answer }) => [task, [[{ pause }, answer]]])),
        '[PM 메모': manage,
        '[조율 메모': [
          { tool: `${TOOL}thread_list`, input: {} },
          ...Array<Step>(THREADS.length + 1).fill(readReports),
        ],
      },
      expected: ALL_REPORTED,
    },
  ],
}
