/*
 * Scripts an agent that types a command into the shared terminal, waits a second for its output,
 * reads it and offers another command to run.
 */
import type { DemoPart } from '../demo-part'

const TOOL = 'mcp__pelmoria-terminal__terminal_'

/** The person's own shell, with the demo's home folder. */
export const terminal: DemoPart = {
  scenes: [
    {
      sentence: '터미널에서 파일을 보여 줘',
      shows: 'the shared terminal, and a run button',
      steps: [
        { tool: `${TOOL}type`, input: { text: 'ls', enter: true } },
        [{ pause: 1000 }, { tool: `${TOOL}read`, input: {} }],
        '터미널에 파일 목록을 띄웠어요. 직접 입력하거나, 아래 명령의 "실행"을 눌러 보세요.\n\n```sh\ndate\n```',
      ],
      expected: '터미널에 파일 목록을 띄웠어요.',
    },
  ],
}
