/** The first line is the question; each further line is a paragraph. */
export const COPIED_DATA_QUESTION = [
  '이 PC에서 자동화와 PM을 이어서 돌릴까요?',
  '다른 PC에서 복사해 온 데이터예요. 답할 때까지 자동화와 PM은 여기서 저절로 시작하지 않아요.',
  'PC를 옮겼다면 이어서 돌리세요. 새 메일 먼저 읽기도 이 PC로 옮겨 와요.',
  '두 PC를 함께 쓴다면 여기서는 끄세요. 둘 다 돌리면 같은 일을 두 번 해요. 끈 것은 나중에 하나씩 다시 켤 수 있어요.',
].join('\n')
