import { spawnSync } from 'node:child_process'
import path from 'node:path'
import { idleRepository, writeFiles } from '../../idle-repository'
import type { DemoPart } from '../demo-part'

const LESSONS = {
  '20260302-101500-예약-시간.md': ['예약 시간이 하루 밀렸을 때', '날짜는 한국 시간으로 계산해요.'],
  '20260309-143000-마감-알림.md': ['마감 알림이 새벽에 갔을 때', '서버 시간이 아니라 한국 시간을 써요.'],
}

const RULE = {
  title: '날짜는 한국 시간으로',
  why: '서버 시간을 써서 날짜가 어긋난 일이 두 번 있었어요.',
  file: 'AGENTS.md',
  find: '',
  replace: '- 날짜와 시간은 Asia/Seoul로 계산해요. 예: 23시 예약이 다음 날로 밀렸어요.',
  lessons: Object.keys(LESSONS),
}

/** A second project with old work trees and two lessons for the built-in checks. */
export const checks: DemoPart = {
  // Stops git from finding a repository around the temporary folder.
  start: async ({ home }) => ({ GIT_CEILING_DIRECTORIES: path.dirname(home) }),

  async seed(engine, { home }) {
    // These checks run only by hand here. On their schedules they would interrupt the scenes, and clean up projects
    // that the person adds.
    for (const id of ['disk-hygiene', 'harness-evolve'])
      await engine.call('checks.toggle', { id, enabled: false })

    const dir = path.join(home, 'code', '예약 사이트')
    if (spawnSync('git', ['--version']).status === 0) {
      const repository = idleRepository(dir, { 'AGENTS.md': '# 규칙\n\n- 화면의 말은 해요체로 써요.\n' })
      repository.addWorktree('봄맞이 행사')
      writeFiles(repository.addWorktree('쿠폰'), { 'memo.md': '아직 올리지 않은 메모\n' })
      repository.age()
    }
    // Not committed, since lessons that came with a repository need an approval first.
    for (const [name, [cue, lesson]] of Object.entries(LESSONS)) {
      writeFiles(dir, {
        [`.pelmoria/experience/lessons/${name}`]: `# ${cue}\n\n- cue: ${cue}\n- lesson: ${lesson}\n`,
      })
    }
    await engine.call('project.add', { dir })
  },

  scenes: [
    {
      sentence: '내가 없을 때는 무슨 일을 해?',
      shows: 'the built-in checks; run them in the settings with "지금 해 보기"',
      steps: [
        '날마다 오래된 작업 폴더와 반복된 교훈을 정리해요. 데모에서는 설정에서 "디스크 정리"와 "교훈 정리"를 직접 실행해 보세요.',
      ],
      prompts: { "You maintain this project's agent harness": [JSON.stringify({ changes: [RULE] })] },
      expected: '오래된 작업 폴더와 반복된 교훈을 정리해요',
    },
  ],
}
