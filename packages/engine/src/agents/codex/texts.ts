/**
 * Holds the Korean texts that the person sees about Codex, as plain strings or as functions that
 * put a detail into the sentence. Probing, the version gate and the start of a thread take their
 * notes from here, and tests compare against these entries instead of copying the wording.
 */
export const CODEX_COPY = {
  stalled: 'GPT가 파일 고치기를 끝내지 못해 멈췄어요 — 다시 보내면 이어서 해요',
  // The reason is often another entry of this object, so the two must read well together: the code
  // "ENOENT" first goes through `notStarted`, and that sentence then follows the dash here.
  startFailed: (why: string) => `GPT를 시작하지 못했어요 — ${why}`,
  policy: 'GPT가 승인을 묻지 않는 설정으로 시작돼 멈췄어요 — Codex 설정의 approval_policy를 확인해 주세요',
  edited: '고친 입력으로는 GPT의 요청을 허용할 수 없어서 거절했어요',
  serverDown: 'GPT 서버가 지금 답하지 못해요 — 잠시 뒤 다시 보내 주세요',
  noCountry:
    'OpenAI가 지금 접속한 나라에서는 GPT를 열지 않아요 — VPN을 쓰고 있으면 끄고 다시 보내거나, 새 대화에서 다른 AI를 골라 주세요',
  noModel:
    '이 계정에서는 고른 GPT 모델을 쓸 수 없어요 — Codex 설정의 model을 바꾸거나 지운 뒤 다시 보내 주세요',
  declined: 'GPT가 이 요청에 답하기를 거절했어요 — 다르게 말하거나 새 대화에서 시켜 주세요',
  refused: (why: string) => `GPT가 이 요청을 받지 않았어요 — OpenAI가 알려 준 이유예요\n\n${why}`,
  signedOut:
    'GPT(Codex) 로그인이 풀렸거나 API 키가 맞지 않아요 — PC의 설정 › 하네스·도구에서 다시 로그인한 뒤 보내 주세요',
  noConnection: 'GPT에 연결하지 못했어요 — 인터넷 연결을 확인한 뒤 다시 보내 주세요',
  waiting: '네트워크를 기다리고 있어요 — 인터넷, VPN, 프록시를 확인해 주세요. 연결되면 이어서 해요',
  drawing: '그림 그리기 — 몇 분 걸릴 수 있어요',
  unreadable: 'GPT가 그림을 읽지 못해 멈췄어요 — 다른 형식으로 다시 보내 주세요',
  tooLong: '대화가 너무 길어서 GPT가 다 읽지 못해요 — 새 대화에서 이어 가 주세요',
  limit: (message: string) => `ChatGPT 사용 한도에 닿았어요 — 한도가 풀리면 다시 보내 주세요\n\n${message}`,
  noAnswer: 'Codex가 응답하지 않아요',
  turnNoAnswer: 'GPT가 응답하지 않아 멈췄어요 — 다시 보내면 이어서 해요',
  stopped: 'GPT가 응답하지 않아 멈춤으로 끝냈어요 — 다시 보내면 이어서 해요',
  gateFailed: 'GPT를 시작해도 되는지 확인하지 못했어요 — 앱을 다시 시작해 주세요',
  stoppedStarting: 'GPT를 여는 중에 멈췄어요 — 다시 보내면 이어서 해요',
  unasked:
    'GPT가 묻지 않고 파일을 고쳐서 대화를 멈췄어요 — Codex 설정의 자동 허용 규칙을 지운 뒤 다시 보내 주세요',
  notStarted: (code: string) => `GPT 프로세스를 실행하지 못했어요(${code})`,
  ended: 'GPT 프로세스가 끝났어요',
  // `version` may also be the placeholder for an unknown version, so it need not be a number.
  old: (version: string, needed: string) => `Codex CLI가 오래됐어요(${version}) — ${needed} 이상이 필요해요`,
  notInstalled: '이 PC에 Codex CLI가 없어요 — PC의 설정 › 하네스·도구에서 설치해 주세요',
  reads: '이 AI는 이 PC의 파일을 묻지 않고 읽을 수 있어요',
  loginStarted: '브라우저에서 ChatGPT 로그인을 마친 뒤 다시 확인해 주세요',
  loginFailed: 'Codex 로그인을 시작하지 못했어요 — 터미널에서 codex login을 실행해 주세요',
}

/** Notes for the person about requests of Codex that are always declined. */
export const CODEX_NOTE = {
  permissions: 'GPT가 폴더 밖 쓰기·네트워크 권한을 요청했지만 이 앱은 허용하지 않아요',
  question: 'GPT가 이 앱이 아직 열 수 없는 질문 창을 요청해서 거절했어요',
}
