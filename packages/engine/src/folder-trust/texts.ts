/**
 * Korean wording of the approval card: the question at its top and labels for the actions listed
 * below.
 */
export const TRUST_COPY = {
  ask: '이 폴더의 설정이 아래 일을 스스로 해도 될까요?',
  hook: (when: string) => `자동 실행(${when})`,
  skill: (name: string) => `스킬 ${name}`,
  server: (name: string) => `도구 서버 ${name}`,
  variable: (name: string) => `환경 변수 ${name}`,
  plugin: '플러그인',
  job: (when: string) => `예약된 일(${when})`,
  unreadable: (file: string) => `읽지 못한 설정 ${file}`,
  tooMany: '명령이 너무 많아 다 읽지 못한 폴더',
}
