/*
 * Collects the Korean texts for calls that fail, taking one from the contract package.
 */
import { NOT_REACHED } from '@pelmoria/contract'

export const CALL_TEXT = {
  noAnswer: '응답이 없어요',
  notReached: NOT_REACHED,
  lost: '연결이 끊겼어요',
  closed: '연결을 닫았어요',
  tooLarge: '다른 PC로 보내기에는 너무 커요 · 그 PC에서 직접 해 주세요',
}
