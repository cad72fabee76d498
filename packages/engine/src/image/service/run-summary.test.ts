import type { NodeKindName } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { type PricedRun, runSummary } from './run-summary'

const run = (kinds: NodeKindName[], more: Partial<PricedRun> = {}): PricedRun => {
  const nodes = kinds.map((kind, i) => ({ id: `n${i}`, kind, params: {}, where: 'cloud' }))
  return {
    ...{ name: 'ad', graph: { nodes, edges: [] }, paidNodes: nodes.map(({ id }) => id), usd: 0.5 },
    ...more,
  }
}
const SCRIPTS = [
  { node: 'a', script: 'import bpy' },
  { node: 'b', script: 'pass' },
]

test.each([
  [run(['resize'], { paidNodes: [], usd: 0 }), '이미지 실행 · ad · 저장된 결과만 써요 (비용 없음)'],
  [
    run(['generate', 'inpaint'], { on: 'x', creditUsd: 0.042 }),
    '이미지 실행 · ad · 모델 호출 2번 · 다른 내 PC에서 · 예상 $0.500 (pelmoria 크레딧 $0.042, 마진 5% 포함)',
  ],
  [run(['music']), '영상 실행 · ad · 소리 1개 · 예상 $0.500'],
  [
    run(['foley', 'generate', 'text_to_speech', 'text_to_video']),
    '영상 실행 · ad · 영상 2개 · 소리 1개 · 이미지 모델 호출 1번 · 예상 $0.500 · 몇 분 걸려요',
  ],
  [
    run(['blender_image'], { paidNodes: [], usd: 0, code: SCRIPTS }),
    '영상 실행 · ad · 모델 비용 없음 · Blender 스크립트 2개를 이 PC에서 실행해요 ' +
      '(파이썬 프로그램이라 이 PC의 파일을 읽고 쓸 수 있어요)\n# ── a ──\nimport bpy\n\n# ── b ──\npass',
  ],
])('%#: the card says what a run costs and does', (given, summary) => {
  expect(runSummary(given, [])).toBe(summary)
})
