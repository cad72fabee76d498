/*
 * Scripts an agent that writes a spreadsheet as a JSON file into the project and then reports it.
 * The main request yields a hiring budget with formulas over two tabs; another prompt yields a
 * study plan. Both go through the same pair of steps, a file write followed by a sentence.
 */
import type { DemoPart, Step } from '../demo-part'
import { writeStep } from '../write-step'

/**
 * The position in this table decides the cell, so formulas must match the row they stand in. With
 * the rate of 0.1 from the second tab, row 2 gives 2 × 2,800,000 × 3 × 1.1 = 18,480,000. Rows 3
 * and 4 give 7,260,000 and 3,960,000, and the sum is the 29,700,000 that the scene expects.
 */
const ROWS = [
  ['직무', '인원', '월급', '석 달 비용', '상태'],
  ['제빵사', 2, 2_800_000, '=B2*C2*3*(1+가정!B1)', '진행'],
  ['판매', 1, 2_200_000, '=B3*C3*3*(1+가정!B1)', '대기'],
  ['배달', 1, 1_200_000, '=B4*C4*3*(1+가정!B1)', '완료'],
  ['합계', '=SUM(B2:B4)', null, '=SUM(D2:D4)', '=COUNTIF(E2:E4,"완료")&"건 완료"'],
]

/**
 * Row and column indexes become cell names: row 1, column 3 is D2. The letters end at E, so a
 * sixth column would need a longer string.
 */
const HIRING_BUDGET = {
  title: '채용 예산',
  tabs: [
    {
      name: '예산',
      cells: Object.fromEntries(
        ROWS.flatMap((values, row) => values.map((value, col) => [`${'ABCDE'[col]}${row + 1}`, value])),
      ),
      format: {
        'A1:E1': { bold: true, fill: 'gray' },
        'C2:D5': { num: 'krw' },
        'A5:E5': { bold: true, fill: 'yellow' },
      },
      options: { 'E2:E4': ['대기', '진행', '완료'] },
      widths: { A: 72, B: 52, D: 110, E: 80 },
    },
    { name: '가정', cells: { A1: '보험료', B1: 0.1 }, format: { B1: { num: 'percent' } } },
  ],
}

/**
 * Each week yields three cells, and flattening by one level leaves the pairs that the object is
 * built from. Week index 7 fills row 9 with pages 141 to 160, which is why the choices end at C9.
 */
const STUDY_PLAN = {
  title: '주말 스터디 진도표',
  tabs: [
    {
      name: '진도',
      cells: {
        ...{ A1: '주', B1: '읽을 범위', C1: '발표자' },
        ...Object.fromEntries(
          Array.from({ length: 8 }, (_, week) => [
            [`A${week + 2}`, `${week + 1}주`],
            [`B${week + 2}`, `${week * 20 + 1}~${week * 20 + 20}쪽`],
            [`C${week + 2}`, ['민지', '서연', '준호'][week % 3]],
          ]).flat(),
        ),
      },
      format: { 'A1:C1': { bold: true, fill: 'gray' } },
      options: { 'C2:C9': ['민지', '서연', '준호'] },
    },
  ],
}

const stepsToWrite = (name: string, sheet: object, done: string): Step[] => [
  writeStep(`.pelmoria/sheets/${name}.json`, JSON.stringify(sheet, null, 2)),
  done,
]

/** A spreadsheet that the agent writes and the person continues. */
export const sheets: DemoPart = {
  scenes: [
    {
      sentence: '채용 예산 시트 만들어 줘',
      shows: 'a spreadsheet beside the chat; change a number and the sums follow',
      steps: stepsToWrite(
        'hiring-budget',
        HIRING_BUDGET,
        '채용 예산 시트를 만들었어요. 인원이나 월급을 바꾸면 합계가 따라 바뀌어요.',
      ),
      suggestions: ['예산표를 시트로'],
      prompts: {
        // The start guide suggests this prompt too. The reply fits it exactly, so it needs no remark that it is an
        // example.
        '스터디 진도표를 시트로': stepsToWrite(
          'study-plan',
          STUDY_PLAN,
          '8주 진도표를 만들었어요. 발표자 칸을 눌러 이름을 바꿔 보세요.',
        ),
      },
      expected: '₩29,700,000',
    },
  ],
}
