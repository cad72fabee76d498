/**
 * Holds the Korean texts around an app view: its label, buttons, hint and the messages for
 * failures.
 */
export const APP_FRAME_COPY = {
  label: (title: string) => `앱 화면: ${title}`,
  loading: '앱 화면을 불러오는 중…',
  retry: '다시 불러오기',
  full: '크게 보기',
  inline: '대화로 돌아가기',
  note: '연결된 앱이 보낸 화면이에요. 앱이 하려는 일은 이 대화의 승인 방식대로 물어봐요.',
  noHost: '이 화면에서는 앱 화면을 열 수 없어요',
  tooMany: '앱 화면이 도구를 너무 자주 불러서 잠시 멈췄어요',
  left: '앱 화면이 다른 페이지로 옮겨 가서 닫았어요',
} as const
