/**
 * Korean wording for accounts and login, as plain strings, or as functions where a label, name or
 * number goes into the sentence.
 */
export const ACCOUNT_COPY = {
  title: 'Claude 계정',
  name: (label?: string) => (label === undefined ? '내 Claude 계정' : `Claude 계정 ${label}`),
  inUse: (name: string) => `${name} 사용 중`,
  count: (n: number, auto: boolean) => `${n}개 중 · 자동 전환 ${auto ? '켜짐' : '꺼짐'}`,
  addInSettings: '설정에서 계정 추가하기',
  history: '계정 기록',
  loginName: 'Claude 로그인',
  loginWhy: 'AI를 쓰려면 Claude 계정이 필요해요. 브라우저에서 로그인하면 이 앱에 등록돼요',
} as const
