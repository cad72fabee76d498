/**
 * Holds the Korean messages that the vault checks and `runShape` return as their results. Entries
 * that must name the offending value are functions; the others are plain strings.
 */
export const VAULT_COPY = {
  name: '이름은 영어 소문자·숫자·-만, 40자까지예요',
  field: '값 이름은 영어 대문자·숫자·_만(대문자로 시작), 64자까지예요',
  reserved: (name: string) => `${name}은(는) 프로그램 동작을 바꾸는 이름이라 쓸 수 없어요`,
  duplicateField: (name: string) => `값 이름 ${name}이(가) 두 번 있어요`,
  noFields: '값을 하나 이상 넣어 주세요',
  loginFields: '로그인은 아이디와 비밀번호를 넣어요',
  totp: '인증 앱 키는 base32 글자(A–Z, 2–7)나 otpauth://totp/… 주소만 받아요 (SHA1·SHA256·SHA512, 6·8자리)',
  origin: (origin: string) =>
    `${origin}은(는) 사이트 주소로 쓸 수 없어요 — https://로 시작하는 주소만 받아요`,
  noOrigin: '로그인 화면이 있는 사이트 주소를 하나 이상 넣어 주세요',
  note: '메모는 200자까지, 보이는 글자만 받아요',
  empty: '값이 비어 있어요',
}

export const RUN_SHAPE_COPY = {
  // An empty command has no program name, so a placeholder takes its place.
  notInterpreter: (program: string) =>
    `${program || '(없음)'}은(는) 값을 어디로든 보낼 수 있어서 매번 물어요 — 항상 허용은 node·bash·sh·python3로 스크립트 파일을 돌릴 때만 돼요`,
  option: '인터프리터 옵션(-e, -c, --require 등)이 있어서 매번 물어요',
  noScript: '스크립트 파일이 없어서 매번 물어요',
  extension: (kind: string, extensions: readonly string[]) =>
    `${kind}의 스크립트 확장자(${extensions.join(' ')})가 아니라서 매번 물어요`,
  // `n` counts from 1 and includes the program, so the script is 2.
  arg: (n: number) => `${n}번째 인자가 항상 허용할 수 있는 모양이 아니라서 매번 물어요`,
}
