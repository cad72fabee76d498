import type { DemoPart } from '../demo-part'
import { writeStep } from '../write-step'
import { BAKERY_BOARD, BAKERY_SCREENS } from './canvas-samples'

const DESIGN_REQUEST = '빵 예약 앱 화면 세 장'
const DESIGN_STEPS = [
  ...Object.entries(BAKERY_SCREENS).map(([name, html]) => writeStep(`.pelmoria/design/${name}`, html)),
  '첫 화면, 주문, 예약 완료를 그렸어요. 캔버스에서 "편집"을 눌러 직접 고치거나 "메모"를 남겨 보세요.',
]

/** Designs and a whiteboard that the agent writes and the person edits on the canvas. */
export const canvas: DemoPart = {
  scenes: [
    {
      sentence: `/design ${DESIGN_REQUEST}`,
      shows: 'three screens on the canvas; "편집" drags and retypes, "메모" gathers notes for the agent',
      steps: DESIGN_STEPS,
      // The model gets only this part of the sentence, within the instructions that the command adds.
      prompts: { [DESIGN_REQUEST]: DESIGN_STEPS },
      suggestions: ['시안을 캔버스에'],
      expected: '빵 예약 · 3',
    },
    {
      sentence: '화이트보드로 아이디어 정리해 줘',
      shows: 'a whiteboard on the canvas; drag its notes, open one with a double click, or try "일정"',
      steps: [
        writeStep('.pelmoria/boards/spring-event.json', JSON.stringify(BAKERY_BOARD, null, 2)),
        '봄 행사 아이디어를 화이트보드에 붙였어요. 메모는 끌어 옮기고, 두 번 눌러 고칠 수 있어요.',
      ],
      suggestions: ['아이디어를 화이트보드에'],
      expected: '봄 행사 아이디어 · 6',
    },
  ],
}
