/**
 * Holds the Korean texts that the remote features show to people.
 */
export const REMOTE_COPY = {
  unreachable: '클라우드에 연결하지 못했어요',
  nameEmpty: '이름을 적어 주세요',
  ownLabel: (name: string) => `${name} (설치형 앱)`,
  signInDone: '로그인했어요. 이 창은 닫고 pelmoria로 돌아가 주세요.',
  signInFailed: '로그인을 마치지 못했어요. pelmoria에서 다시 해 주세요.',
}
