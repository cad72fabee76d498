/*
 * Holds the Korean messages of the vault's store, its run grants and the image keys. Entries that
 * depend on a name, item or path are functions that build the sentence at each use.
 */
import { plainName } from '@pelmoria/contract'

export const VAULT_STORE_COPY = {
  unavailable: '이 PC의 키체인을 쓸 수 없어서 비밀 보관함을 열 수 없어요',
  corrupt: '보관함 파일이 바뀌었거나 깨져서 열지 않았어요. 아무것도 덮어쓰지 않았어요',
  duplicate: (name: string) => `이름이 ${name}인 항목이 이미 있어요`,
  missing: '그 항목이 없어요',
  tooBig: (name: string) => `${name} 값이 너무 커요`,
  notFile: (name: string) => `${name}: 파일을 읽지 못했어요 (1MB까지의 일반 파일만)`,
  kindFixed: '종류는 바꿀 수 없어요',
  closed: '비밀 보관함이 열려 있지 않아요',
  nul: (name: string) => `${name} 값에 쓸 수 없는 글자(NUL)가 있어요`,
  noField: (entry: string) => `보관함에 ${entry}이(가) 없어요`,
  // Names the item that already holds this login, so that the reader knows which one to fill from
  // or change by hand.
  loginKept: (name: string) =>
    `이 사이트의 그 아이디는 이미 보관함에 ${name}(으)로 있어요 — 새 비밀번호로 덮어쓰지 않아요. 로그인이면 browser_fill_secret으로 채우고, 비밀번호를 바꾸려면 사용자가 왼쪽 목록의 비밀 보관함에서 바꿔 주세요`,
}

export const RUN_GRANT_COPY = {
  inRepo: '저장소 안 스크립트의 항상 허용은 아직 없어요 — 매번 물어요',
  noScript: '스크립트 파일을 찾지 못해서 매번 물어요',
  changed:
    '스크립트나 인터프리터가 항상 허용을 만든 뒤 바뀌었어요 — 실행하지 않았어요. 다시 물으면 카드가 떠요',
  moved: '카드에 나온 프로그램이나 폴더가 그 뒤 바뀌었어요 — 실행하지 않았어요. 다시 물으면 카드가 떠요',
  undecided: '이 실행은 카드나 항상 허용으로 정해지지 않아서 실행하지 않았어요',
  // The path goes through `plainName` before it enters the sentence, unlike the names in
  // `VAULT_STORE_COPY`, which are inserted as given.
  notInterpreter: (path: string) => `${plainName(path)}은(는) 그 인터프리터가 아니라서 매번 물어요`,
}

export const IMAGE_KEYS_COPY = {
  unavailable: '이 PC의 키체인을 쓸 수 없어서 키를 보관하지 않았어요',
}
