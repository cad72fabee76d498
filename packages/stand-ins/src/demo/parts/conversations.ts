/*
 * Seeds the sample project with a menu and switches approvals to asking, then scripts four
 * requests. A step is a fixed value or a function, which gets the project's path and the results
 * of earlier tool calls when it runs. The scenes lean on the seeded menu: one copies it, another
 * has a sub-agent read it, and the prices in the fixed texts repeat its rows.
 */
import path from 'node:path'
import { writeFiles } from '../../idle-repository'
import type { DemoPart, Scene, Step } from '../demo-part'

const MENU = `# 메뉴

| 이름 | 가격 |
| --- | --- |
| 소금빵 | 3,500원 |
| 단팥빵 | 2,800원 |
| 식빵 | 5,000원 |
`

/**
 * The project's path is known only when the scene runs, so the first step is a function. The
 * single quotes keep a path with spaces as one shell word.
 */
const approval: Scene = {
  sentence: '메뉴를 백업해 줘',
  shows: 'an approval card',
  steps: [
    ({ project }) => [
      '메뉴 파일을 복사할게요.',
      {
        tool: 'Bash',
        input: { command: `cp '${project}/menu.md' '${project}/menu-backup.md'`, description: '메뉴 백업' },
      },
    ],
    '`menu-backup.md`에 백업했어요.',
  ],
  expected: '에 백업했어요.',
}

/**
 * The script calls its own handler once at the end, so the total is there before anyone types: 2 ×
 * 3500 gives "합계 7,000원", the text that `card` expects.
 */
const card: Scene = {
  sentence: '주문 계산기를 만들어 줘',
  shows: 'an interactive card',
  steps: [
    {
      tool: 'mcp__pelmoria-ui__show_ui',
      input: {
        title: '주문 계산기',
        html: '<label>소금빵 <input id="count" type="number" min="0" value="2"> 개</label><p id="total"></p>',
        css: 'input { width: 4em } p { font-size: 18px; font-weight: 600 }',
        js: `count.oninput = () => { total.textContent = '합계 ' + (count.value * 3500).toLocaleString('ko') + '원' }
count.oninput()`,
        height: 120,
      },
    },
    '개수를 바꿔 보세요.',
  ],
  expected: '개수를 바꿔 보세요.',
  card: { title: '주문 계산기', text: '합계 7,000원' },
}

const TODOS = ['재료 주문하기', '가격표 고치기', '안내문 쓰기']

/**
 * The agent program numbers to-dos across the whole conversation, so take the number from the result of the creation.
 */
const setStatus =
  (todo: number, status: string): Step =>
  ({ results }) => [
    { pause: 700 },
    { tool: 'TaskUpdate', input: { taskId: /\d+/.exec(results[todo] ?? '')?.[0], status } },
  ]

/**
 * The three creations come first, so `results[0]` stays the first to-do's creation even after the
 * updates add results of their own.
 */
const todos: Scene = {
  sentence: '새 메뉴 출시를 준비해 줘',
  shows: 'a to-do list',
  steps: [
    ...TODOS.map((subject) => ({ tool: 'TaskCreate', input: { subject, description: subject } })),
    setStatus(0, 'in_progress'),
    setStatus(0, 'completed'),
    '할 일 세 가지를 적고 첫 번째를 끝냈어요. "할 일" 탭에서 볼 수 있어요.',
  ],
  expected: '첫 번째를 끝냈어요.',
}

/**
 * Both the sub-agent's prompt and the key of its scripted replies, which must be the same text.
 */
const SUBAGENT_TASK = 'menu.md에서 가장 비싼 빵을 찾아 주세요.'

const subagent: Scene = {
  sentence: '가장 비싼 빵을 조사해 줘',
  shows: 'a sub-agent',
  steps: [
    {
      tool: 'Agent',
      input: {
        description: '가격 조사',
        prompt: SUBAGENT_TASK,
        subagent_type: 'general-purpose',
        run_in_background: false,
      },
    },
    '가장 비싼 빵은 **식빵**(5,000원)이에요. 조사한 과정은 프로젝트 대화의 "백그라운드" 탭에서 볼 수 있어요.',
  ],
  prompts: {
    [SUBAGENT_TASK]: [
      ({ project }) => [
        '메뉴를 읽어 볼게요.',
        { tool: 'Read', input: { file_path: path.join(project, 'menu.md') } },
      ],
      [{ pause: 2000 }, '식빵이 5,000원으로 가장 비싸요.'],
    ],
  },
  expected: '조사한 과정은',
}

/** A sample project that asks for approvals, and examples of what an agent can show in a conversation. */
export const conversations: DemoPart = {
  async seed(engine, { project }) {
    writeFiles(project, { 'menu.md': MENU })
    const projectId = (await engine.call('project.add', { dir: project })).project.id
    // Starred and urgent, so that the sidebar shows it at once.
    await engine.call('project.star', { projectId, starred: true })
    await engine.call('project.urgent', { projectId, urgent: true })
    await engine.call('approval.setMode', { mode: 'ask' })
  },
  scenes: [approval, card, todos, subagent],
}
