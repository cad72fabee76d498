/*
 * Holds the Korean wording of the vault's cards and refusals, which the card builders fill in with
 * checked input. Paths and notes go through plainName, and program arguments are shown as JSON
 * with invisible characters escaped, so that odd characters cannot disguise what the person is
 * asked to allow.
 */
import { plainName } from '@pelmoria/contract'

const LOGIN_FIELD_WORDS = { username: '아이디', password: '비밀번호', totp: '인증 코드' }

/**
 * Derived from the words above, so each login field has a label. The guard isLoginField lists the
 * same three names by hand and must change along with them.
 */
export type LoginField = keyof typeof LOGIN_FIELD_WORDS

export const NO_PAGE = '브라우저에 열린 페이지가 없어요'

/**
 * Invisible characters and unusual spaces, which could hide a part of an argument. The card shows them as JSON escapes.
 */
const UNSEEN = /[\p{Cf}\p{DI}\p{Zl}\p{Zp}]|(?! )\p{Zs}/gu
const toJsonEscapes = (character: string) =>
  character.replace(/[\s\S]/g, (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`)

export const RUN_CARD = {
  head: '비밀 보관함의 값을 넣어 프로그램을 실행할까요?',
  // JSON.stringify has to run first: it would double the backslashes of escapes that were already
  // there.
  argv: (argv: readonly string[]) => `실행: ${JSON.stringify(argv).replace(UNSEEN, toJsonEscapes)}`,
  program: (program: string) => `프로그램: ${plainName(program)}`,
  folder: (folder: string) => `폴더: ${plainName(folder)}`,
  values: (values: readonly string[]) => `넣는 값: ${values.join(' · ')}`,
  file: '(파일)',
  inlineCode: '⚠ 이 명령은 값을 그대로 출력하거나 보낼 수 있어요 (명령 안의 코드)',
}

export const GATE_COPY = {
  notHere: '이 대화에서는 비밀 보관함을 쓸 수 없어요',
  network: '다른 에이전트나 팀원이 보낸 일에서는 비밀 보관함을 쓸 수 없어요',
  noEdit: '보관함 카드는 고쳐서 허용할 수 없어요',
  runUnpinned:
    '항상 허용: 이 스크립트가 부르는 다른 프로그램(node_modules, PATH의 도구 등)은 고정되지 않아요',
  // Each field other than "password" is worded as the username.
  offerFill: (origin: string, field: string) =>
    `항상 허용 — ${origin}의 ${field === 'password' ? '비밀번호' : '아이디'} 칸`,
  offerRun: '항상 허용 — 이 스크립트를 이 인자로',
}

export const FILL_CARD = {
  bad: 'ref, secret(로그인 이름), field(username|password|totp)를 주세요',
  noLogin: (name: string) => `보관함에 로그인 ${name}이(가) 없어요`,
  // A login without sites gets a placeholder instead of an empty list.
  wrongSite: (name: string, origins: readonly string[], origin: string) =>
    `${name}은(는) ${origins.join(', ') || '(사이트 없음)'}용이에요 — 지금 페이지(${origin})에는 채우지 않아요. 맞는 사이트면 왼쪽 목록의 비밀 보관함에서 그 주소를 더해 주세요`,
  head: '비밀 보관함의 로그인을 이 페이지 칸에 채울까요?',
  codeHead: '비밀 보관함의 인증 앱 코드(2단계)를 이 페이지 칸에 채울까요?',
  login: (name: string, field: LoginField) => `로그인: ${name} · ${LOGIN_FIELD_WORDS[field]}`,
  site: (origin: string) => `사이트: ${origin}`,
  submits: '채운 뒤 제출해요',
  codeEveryTime: '인증 코드는 쓸 때마다 물어요 (항상 허용 없음)',
}

export const NEW_PASSWORD_CARD = {
  bad: 'ref(비밀번호 칸), username(그 사이트 아이디·이메일, 256자까지)을 주세요. confirmRef(확인 칸)·name(보관함 이름)은 고를 수 있어요',
  head: '새 비밀번호를 만들어 이 페이지 칸에 채우고 비밀 보관함에 저장할까요?',
  site: FILL_CARD.site,
  username: (username: string) => `아이디: ${username}`,
  name: (name: string) => `저장 이름: ${name}`,
  boxes: (confirms: boolean) => `채울 칸: 비밀번호${confirms ? ' · 비밀번호 확인' : ''}`,
  hidden: '비밀번호는 AI에게 보이지 않아요',
}

export const REQUEST_CARD = {
  // The raw state, such as "foreign", is shown in the brackets.
  closed: (state: string) => `보관함을 열 수 없어요 (${state})`,
  taken: (name: string) =>
    `보관함에 ${name}이(가) 이미 있어요 — secret_list로 보고 그 이름을 쓰세요. 값을 바꾸려면 사람이 설정의 비밀 보관함에서 수정해요`,
  head: '비밀 보관함에 값을 넣어 줄래요?',
  name: (name: string) => `이름: ${name}`,
  fields: (fields: readonly string[]) => `넣을 값: ${fields.join(' · ')}`,
  note: (note: string) => `이유: ${plainName(note)}`,
  hidden: 'AI는 값을 보지 않아요',
}
