/*
 * Scripts one request in which the agent writes a Markdown plan into the project's documents
 * folder.
 */
import type { DemoPart } from '../demo-part'
import { writeStep } from '../write-step'

/**
 * The scene's `expected` text is the closing quote of this plan, not part of the agent's answer,
 * so change both together.
 */
const PLAN = `# 봄 행사 계획

4월 첫 주에 **딸기 크림빵**을 선보여요. 하루 40개만 굽고, 남으면 3~4시에 시식으로 내요.

## 할 일
* [x] 시식회 열기
* [ ] 포스터 붙이기
* [ ] 단골에게 문자 보내기

## 예산

| 항목   |      금액 |
|--------|----------:|
| 재료   | 300,000원 |
| 포스터 |  50,000원 |

> 비가 오면 야외 판매대는 다음 주로 미뤄요.
`

/** A document that the agent writes and the person edits. */
export const documents: DemoPart = {
  scenes: [
    {
      sentence: '봄 행사를 문서로 정리해 줘',
      shows: 'a document beside the chat; "편집" changes only what you touch',
      steps: [
        writeStep('.pelmoria/docs/봄 행사 계획.md', PLAN),
        '봄 행사 계획을 문서로 정리했어요. "편집"을 눌러 직접 고칠 수 있어요.',
      ],
      suggestions: ['창업 기획서를 문서로', '한 장짜리 문서로'],
      expected: '비가 오면 야외 판매대는 다음 주로 미뤄요.',
    },
  ],
}
