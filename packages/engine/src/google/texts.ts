/*
 * Holds the Korean messages of the Google features, grouped by the feature that shows them. Fixed
 * texts are plain strings, and those that name a file, size or account are functions. The limits
 * in them are written out by hand, so they have to change together with the checks that they
 * describe.
 */
import { withParticle } from '@pelmoria/contract'

const MB = 1024 * 1024

export const OAUTH_COPY = {
  badClient:
    'OAuth 클라이언트 JSON을 읽지 못했어요 · Google Cloud에서 "데스크톱 앱" 클라이언트의 JSON을 그대로 붙여 주세요',
  timeout: '5분 안에 구글 로그인이 끝나지 않았어요 · 다시 시도해 주세요',
  stopped: '앱이 꺼져서 구글 로그인을 마치지 못했어요',
  denied: '구글 로그인에서 허용하지 않았어요',
  adminBlocked:
    '이 구글 계정의 관리자가 외부 앱을 막아 두었어요 · 회사 계정이면 관리자에게 pelmoria 허용을 요청해 주세요',
  noRefresh: '구글이 계속 쓸 수 있는 토큰을 주지 않았어요 · 다시 시도해 주세요',
  scopes: '메일·드라이브 권한을 모두 허용해야 해요 · 다시 시도해서 체크 상자를 모두 켜 주세요',
  noEmail: '구글 계정 이메일을 읽지 못했어요',
  tokenFailed: (code: string) => `구글 토큰 요청 실패 (${code})`,
  page: {
    linked: { heading: '구글 계정을 연결했어요', line: '이 창을 닫고 pelmoria로 돌아가세요.' },
    failed: { heading: '연결하지 못했어요', line: 'pelmoria 화면의 안내를 봐 주세요.' },
  },
}

export const GOOGLE_COPY = {
  noClient: '먼저 구글 OAuth 클라이언트를 등록해 주세요 (설정 → 구글 계정)',
  noKeychain: '이 PC의 키체인을 쓸 수 없어요 · 구글 로그인은 키체인으로 잠가서 보관해요',
  labelEmpty: '이름표를 적어 주세요 (예: 개인, 회사)',
  labelTaken: (label: string) => `'${label}' 이름표는 이미 있어요`,
  // The Korean particle depends on the last sound of the word before it, so the email goes through
  // withParticle.
  emailTaken: (email: string) => `${withParticle(email, '는')} 이미 연결돼 있어요`,
  unknown: (name: string) => `'${name}' 구글 계정이 없어요`,
  reauth: (label: string) =>
    `구글 계정 '${label}'의 로그인이 풀렸어요 · 설정 → 구글 계정에서 지우고 다시 추가해 주세요`,
  unreachable: '구글에 연결하지 못했어요',
  badId: (id: string) => `쓸 수 없는 id예요: '${id}'`,
  // Takes the number of characters left out, not the length of the whole text.
  cutOff: (characters: number) => `…(${characters}자 더 있음, 잘림)`,
}

export const ATTACH_COPY = {
  missing: (path: string) => `첨부할 파일을 찾지 못했어요: ${path}`,
  notFile: (path: string) => `파일이 아니에요 (폴더 등은 붙일 수 없어요): ${path}`,
  link: (path: string) => `심볼릭 링크는 붙일 수 없어요 · 원래 파일의 경로로 붙여 주세요: ${path}`,
  // One decimal shows by how much the limit is missed: 27,262,976 bytes read as 26.0MB.
  tooBig: (bytes: number) =>
    `첨부가 모두 합쳐 ${(bytes / MB).toFixed(1)}MB예요 · Gmail은 25MB까지 보낼 수 있어요 (큰 파일은 Drive에 올려 링크로 보내 주세요)`,
  becameSecret: (path: string) =>
    `이 첨부는 승인 뒤에 키·자격 증명 파일을 가리키게 바뀌어서 보내지 않았어요: ${path}`,
}

/**
 * Written for an agent, so both texts name the draftId parameter and say how to go on without it.
 * The person's counterpart is MAILBOX_COPY.gone, which advises copying the text instead.
 */
export const DRAFT_COPY = {
  notOurs:
    '이 초안은 이 앱의 draft_mail이 만든 것이 아니라서 덮어쓰지 않았어요 · draftId 없이 새로 만들거나, 사용자에게 Gmail이나 레일의 메일에서 고쳐 달라고 해 주세요',
  gone: '그 초안을 찾지 못했어요 (보냈거나 지워졌어요) · draftId 없이 새로 만들어 주세요',
}

/**
 * Does not claim a failure, since the mail may have gone out and sending again could deliver it
 * twice.
 */
export const SEND_COPY = {
  unknown:
    '구글이 답하지 않아서 메일이 나갔는지 알 수 없어요 · 다시 보내기 전에 보낸편지함(in:sent)을 확인해 주세요',
}

export const READ_ATTACH_COPY = {
  none: '이 메일에는 첨부파일이 없어요',
  // Lists the names that do exist, so that the next call can pick one of them.
  noName: (name: string, names: string[]) =>
    `이 메일에 '${name}' 첨부가 없어요 · 있는 첨부: ${names.join(', ')}`,
  // Rounds to whole megabytes: 60,000,000 bytes read as 57MB.
  tooBig: (name: string, bytes: number) =>
    `(파일이 너무 커서 받지 않았어요: ${name}, ${Math.round(bytes / MB)}MB, 최대 50MB · Gmail에서 열어 주세요)`,
}

export const DRIVE_COPY = {
  notReadable: (mimeType: string, link: string) => `(이 종류는 내용을 읽을 수 없어요: ${mimeType} · ${link})`,
  tooBigToRead: (bytes: number, link: string) =>
    `(파일이 너무 커서 받지 않았어요: ${Math.round(bytes / MB)}MB, 최대 50MB · ${link})`,
  notFile: (path: string) => `파일이 아니에요: ${path}`,
  tooBigToUpload: (bytes: number) => `파일이 너무 커요 (${Math.round(bytes / MB)}MB, 최대 25MB)`,
}

/**
 * The mailbox methods throw these as error messages, and their tests compare against the same
 * constants.
 */
export const MAILBOX_COPY = {
  noAccount: '그 구글 계정을 찾지 못했어요',
  badBox: '받은편지함·보낸편지함·초안 중 하나를 골라 주세요',
  tooLong: '메일이 너무 길어요',
  autopilot: '자동 답장 초안이에요 · 대화의 보내기 카드에서 고치고 보내 주세요',
  gone: '그 초안을 찾지 못했어요 (보냈거나 지워졌어요) · 쓰던 글은 복사해서 새로 써 주세요',
  replaced: '그 사이 초안이 바뀌어 보내지 않았어요 · 새 내용을 보고 다시 눌러 주세요',
  noFile: '그 첨부를 찾지 못했어요 · 메일이 바뀌었으면 다시 열어 주세요',
}
