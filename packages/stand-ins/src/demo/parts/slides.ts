import { existsSync, readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { DECK_FILE, SLIDES_DIR, THEME_FILE } from '@pelmoria/contract'
import { exampleDeckDir, writeSampleDeck } from '../../slides'
import type { DemoPart, Step, StepContext } from '../demo-part'

const PAUSE_MS = 600

const slide = (heading: string, cards: [title: string, figure: string][], notes: string) => `<!doctype html>
<html lang="ko">
<head><meta charset="utf-8"><link rel="stylesheet" href="${THEME_FILE}"></head>
<body>
<p class="kicker">동네 빵집 봄 행사</p>
<h2>${heading}</h2>
<main class="columns">
${cards.map(([title, figure]) => `<section class="card"><h3>${title}</h3><p class="figure">${figure}</p></section>`).join('\n')}
</main>
<aside data-notes>${notes}</aside>
</body>
</html>
`

const SLIDES = {
  '01.html': slide(
    '4월 첫 주에 딸기 크림빵을 선보여요',
    [
      ['기간', '7일'],
      ['하루', '40개'],
    ],
    '한 주 동안만 굽습니다.',
  ),
  '02.html': slide(
    '예산은 35만 원이에요',
    [
      ['재료', '30만'],
      ['포스터', '5만'],
    ],
    '대부분 딸기 값입니다.',
  ),
  '03.html': slide(
    '단골부터 알려요',
    [
      ['문자', '120명'],
      ['시식', '3시'],
    ],
    '남은 빵은 시식으로 냅니다.',
  ),
}

/** Steps that write a theme and the slides to the folder one by one, and then report it. */
const stepsToWrite = (dirOf: (context: StepContext) => string, more: Record<string, string> = {}): Step[] => {
  const names = [...Object.keys(more), THEME_FILE, ...Object.keys(SLIDES)]
  return [
    (context) => {
      const theme = readFileSync(path.join(exampleDeckDir(), THEME_FILE), 'utf8')
      const dir = dirOf(context)
      return Object.entries({ ...more, [THEME_FILE]: theme, ...SLIDES }).flatMap(([name, content]) => [
        { tool: 'Write', input: { file_path: path.join(dir, name), content } },
        { pause: PAUSE_MS },
      ])
    },
    // The demo picks a step by the number of tool results so far. After the first step there is one for each file, so
    // the report must stand at that index.
    ...names.map(() => '봄 행사 발표자료 3장을 썼어요. 덱을 열어 고치고, 발표하고, 내보내 보세요.'),
  ]
}

/** The folder of the deck that the person just created with "새 덱". */
const emptyDeckFolder = ({ cwd }: StepContext) => {
  const root = path.join(cwd, SLIDES_DIR)
  const decks = existsSync(root) ? readdirSync(root).map((deck) => path.join(root, deck)) : []
  return decks.find((dir) => readdirSync(dir).join() === DECK_FILE) ?? path.join(root, 'deck')
}

/** A finished deck in the project, and a short one that the agent writes. */
export const slides: DemoPart = {
  async seed(engine, { project }) {
    await engine.call('apps.install', { id: 'slides' })
    writeSampleDeck(project)
  },

  scenes: [
    {
      sentence: '봄 행사 발표자료 만들어 줘',
      shows: 'a slide deck beside the chat, next to a finished one; the request of "새 덱" is answered too',
      steps: stepsToWrite(({ cwd }) => path.join(cwd, SLIDES_DIR, 'spring-event'), {
        [DECK_FILE]: JSON.stringify({ title: '봄 행사 알리기', size: [1920, 1080] }),
      }),
      prompts: { '새 발표자료를 SlidePelmoria 덱으로': stepsToWrite(emptyDeckFolder) },
      suggestions: ['발표자료 5장', '발표자료 8장'],
      expected: '3장 · 방금',
    },
  ],
}
