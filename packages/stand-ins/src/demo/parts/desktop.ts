/*
 * Starts a simulated desktop and scripts one request that finds a field in its memo application
 * and types into it.
 */
import { startAgentDesktop } from '../../agent-desktop'
import type { DemoPart, Scene } from '../demo-part'

const tool = (command: string, input: object) => ({
  tool: `mcp__pelmoria-desktop__desktop_${command}`,
  input,
})

const note: Scene = {
  sentence: '메모 앱에 장 볼 것을 적어 줘',
  shows: 'the band, while a scripted application is operated',
  steps: [
    tool('find', { app: '메모', name: '내용' }),
    ({ results }) => tool('type', { ref_id: /@\w+:e\d+/.exec(results[0] ?? '')?.[0], text: '밀가루, 버터' }),
    [
      '조작하는 동안에는 화면 위쪽에 띠가 떠요. 거기서 "멈추기"를 눌러 볼 수 있어요. ',
      { pause: 5000 },
      '데모의 메모 앱에 밀가루와 버터를 적었어요.',
    ],
  ],
  expected: '버터를 적었어요.',
}

/** The control program with a simulated desktop, so that the person's own applications are not touched. */
export const desktop: DemoPart = {
  start: async ({ home }) => (await startAgentDesktop(home)).env,
  scenes: [note],
}
