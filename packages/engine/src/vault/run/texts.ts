/**
 * Holds the Korean messages about a run; those that name a program, a folder or a time limit are
 * functions of that value.
 */
const NO_BATCH_FILES =
  ' (Windows에서는 .cmd·.bat을 셸 없이 띄울 수 없어요 — node와 스크립트 파일을 argv로 직접 적어 주세요)'

export const RUN_COPY = {
  badRun: 'argv(프로그램과 인자, 1–100개)와 env(넣을 값 "이름.필드", 1–32개)를 주세요',
  noProgram: (program: string) =>
    `${program}: 이 PC에서 그 프로그램을 찾지 못했어요${process.platform === 'win32' ? NO_BATCH_FILES : ''}`,
  noFolder: (folder: string) => `${folder}: 그 폴더가 없어요`,
  redacted: '출력에 비밀값이 나와서 가렸어요. 스크립트가 값을 찍지 않게 고치는 게 좋아요',
  timedOut: (seconds: number) => `${seconds}초가 지나 멈췄어요`,
}
