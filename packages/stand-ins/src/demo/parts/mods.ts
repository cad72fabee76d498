/*
 * Scripts a chat in which the agent writes a small status panel into the sample project, view
 * first and manifest second, and then asks the person to turn it on. Seeding separately puts a
 * skill file under the demo's home folder.
 */
import path from 'node:path'
import { writeFiles } from '../../idle-repository'
import type { DemoPart, Step } from '../demo-part'

const MANIFEST = {
  name: '대화 현황',
  description: '이 대화가 고친 파일과 마지막 턴에 걸린 시간을 보여 줘요.',
  place: 'band',
  data: ['files', 'turns'],
}

/**
 * The last turn decides the text: 2340 ms reads as 2.3 seconds, a null time means that the turn is
 * still running, and a chat without turns shows 0.0.
 */
const VIEW = `<span id="status" style="flex: 1; color: var(--muted)"></span>
<button onclick="pelmoria.send('지금까지 고친 파일을 검토해 줘')">검토 부탁하기</button>
<script>
  pelmoria.onData(({ files, turns }) => {
    const { ms } = turns.at(-1) ?? { ms: 0 }
    const turn = ms === null ? '일하는 중' : '마지막 턴 ' + (ms / 1000).toFixed(1) + '초'
    document.querySelector('#status').textContent = '고친 파일 ' + files.length + '개 · ' + turn
  })
</script>
`

const SKILL = `---
name: daily-menu
description: 오늘의 메뉴 안내문을 써요.
---
menu.md를 읽고 손님에게 보낼 안내문을 세 줄로 써 줘.
`

/**
 * The target path is built only when the step runs, because the project folder is known only from
 * the context.
 */
const write =
  (file: string, content: string): Step =>
  ({ project }) => ({
    tool: 'Write',
    input: { file_path: path.join(project, '.pelmoria/mods/status', file), content },
  })

/** A mod that the agent writes into the sample project, and a skill for the "/" menu. */
export const mods: DemoPart = {
  async seed(_engine, { home }) {
    writeFiles(home, { '.claude/skills/daily-menu/SKILL.md': SKILL })
  },
  scenes: [
    {
      sentence: '대화 현황을 위에 계속 띄워 줘',
      shows: 'a mod, which runs once you turn it on',
      steps: [
        write('view.html', VIEW),
        write('mod.json', JSON.stringify(MANIFEST, null, 2)),
        '빵집 프로젝트에 모드를 만들었어요. 오른쪽에서 "켜기"를 누르면 대화 위에 떠요.',
      ],
      expected: "'대화 현황' 모드를 켤까요?",
    },
  ],
  hints: ['Type "/" in the message box to see your skills.'],
}
