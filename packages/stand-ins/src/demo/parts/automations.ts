/*
 * Puts a declared automation, its script and the log of an earlier run into the sample project,
 * and scripts the model's replies about automations. In a conversation the model calls the save
 * tool; requests for a draft get JSON instead.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { DemoPart } from '../demo-part'

/**
 * One step whose text is a fenced JSON block.
 */
const draft = (automation: object) => [`\`\`\`json\n${JSON.stringify(automation)}\n\`\`\``]

const DECLARED = {
  log: '.pelmoria/jobs.jsonl',
  events: [
    { id: 'menu.publish', title: '메뉴 올리기' },
    { id: 'menu.print', title: '메뉴판 인쇄' },
  ],
  automations: [
    {
      id: 'print',
      title: '메뉴판 인쇄',
      about: '새 메뉴가 올라가면 가게에 붙일 메뉴판을 인쇄해요.',
      after: 'menu.publish',
      event: 'menu.print',
      rerun: '.pelmoria/print-menu.sh',
    },
  ],
}

/**
 * Also part of a key in `prompts`. Those are matched first, so the request for a draft gets JSON
 * although it contains this sentence.
 */
const SENTENCE = '평일 아침 7시마다 오늘 구울 빵을 알려 줘'
/**
 * The schedule means 07:00 from Monday to Friday, which the scene's reply repeats.
 */
const BREAD = {
  title: '오늘 구울 빵',
  schedule: '0 7 * * 1-5',
  prompt: '메뉴를 보고 오늘 구울 빵을 알려 주세요.',
}

/** Automations created in a conversation or on the automations screen, including the examples of that screen. */
export const automations: DemoPart = {
  async seed(_engine, { project }) {
    const folder = path.join(project, '.pelmoria')
    // `at` is in seconds, here one hour before the start.
    const printed = { event: 'menu.print', ok: true, at: Date.now() / 1000 - 3600 }
    mkdirSync(folder, { recursive: true })
    writeFileSync(path.join(folder, 'automations.json'), JSON.stringify(DECLARED, null, 2))
    // Executable, and at the path that `rerun` names.
    writeFileSync(path.join(folder, 'print-menu.sh'), '#!/bin/sh\ncat menu.md\n', { mode: 0o755 })
    // One JSON object per line; the final newline lets the next entry start on its own line.
    writeFileSync(path.join(folder, 'jobs.jsonl'), `${JSON.stringify(printed)}\n`)
  },
  scenes: [
    {
      sentence: SENTENCE,
      shows: 'an automation; see it, and try the examples, under "자동화"',
      steps: [
        { tool: 'mcp__pelmoria-automations__automation_save', input: BREAD },
        '평일 07:00에 알려 드릴게요. 왼쪽의 "자동화"에서 끄거나 고칠 수 있어요.',
      ],
      prompts: {
        '⏰ 자동화 · ': ['자동화가 보낸 요청을 받았어요. 데모에서는 실제로 살펴보지 않아요.'],
        [`<문장>\n${SENTENCE}`]: draft(BREAD),
        '저장공간을 살펴보고': draft({
          title: '저장공간 정리',
          schedule: '0 9 * * 1',
          prompt:
            '저장공간을 df로 확인하고 정리할 거리를 짧게 알려 주세요. 지우기 전에는 목록을 보여 주고 확인을 받아 주세요.',
        }),
        '이 컴퓨터 보안 상태': draft({
          title: '보안 점검',
          schedule: '0 18 * * 5',
          prompt: '업데이트, 방화벽, 디스크 암호화, 열린 포트, 로그인 항목을 확인하고 손볼 것을 알려 주세요.',
        }),
      },
      expected: '평일 07:00에 알려 드릴게요.',
    },
  ],
}
