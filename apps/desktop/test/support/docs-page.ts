import type { DocFile } from '@pelmoria/contract'
import type { Answers } from './application-page'

export const PLAN = `봄 행사
======
4월 첫 주에 __딸기 크림빵__ 판매를 시작해요. [가게][shop]에서 3~4시에 만나요.

[shop]: https://shop.example

## 할 일
* [x] 시식회 열기
* [ ] 포스터 붙이기

하루 40개만 구워요.


| 항목 |    금액 |
|------|--------:|
| 재료 | 300,000 |

> 비가 오면 **다음 주**로 미뤄요.

    npm run poster
`

/** An engine with these documents, which a test may change. */
export const withDocs = (docs: DocFile[]): Answers => ({
  'doc.list': () => ({ dir: '/가게/.pelmoria/docs', docs }),
})

export const twoDocs = (): DocFile[] => [
  { name: '메모.md', markdown: '밀가루 주문', updatedAt: 1 },
  { name: '봄 행사.md', markdown: PLAN, updatedAt: 2 },
]

/** A conversation with one document, which a save replaces. */
export const withOneDoc = (docs: DocFile[]): Answers => ({
  ...withDocs(docs),
  'doc.save': ({ name, markdown }) => {
    docs[0] = { name, markdown, updatedAt: 2 }
    return { doc: docs[0] }
  },
})
