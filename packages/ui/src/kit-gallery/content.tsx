import { CodeBlock, ScrollArea } from '../kit'
import { Sample } from './sample'

const CODE = `export const total = (items) => {
  // 긴 줄은 그 줄의 들여쓰기 아래로 이어져요. 그래서 어디에서 새 줄이 시작하는지 한눈에 알아볼 수 있어요.
  let sum = 0

  for (const { price, count } of items) {
    sum += price * count
  }
  return sum
}`

export const Content = () => (
  <Sample title="코드와 스크롤">
    <CodeBlock caption="명령" code="npm test" />
    <ScrollArea label="긴 코드" className="max-h-36 rounded-xl">
      <CodeBlock code={CODE} />
    </ScrollArea>
  </Sample>
)
