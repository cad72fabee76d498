export const CALL_TEXT = {
  noAnswer: '응답이 없어요',
  notReached: 'PC에 연결하지 못했어요',
  lost: '연결이 끊겼어요',
  closed: '연결을 닫았어요',
}
