/**
 * Korean texts of the question whether a device may pair.
 */
export const PAIRING_COPY = {
  title: (label: string) => `${label}이(가) 이 PC에 연결하려고 해요`,
  code: '확인 숫자',
  hint: '그 기기 화면의 숫자와 같을 때만 허락해 주세요. 방금 직접 요청하지 않았다면 거절해 주세요.',
  allow: '허락',
  deny: '거절',
} as const
