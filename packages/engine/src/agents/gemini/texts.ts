/** What a Gemini conversation tells the person about failures. */
export const ACP_COPY = {
  // `why` comes from `failureReason` and may be the program's own error text, in whatever language
  // that is. A refusal because of the settings is shown without this frame.
  startFailed: (why: string) => `Gemini를 시작하지 못했어요 — ${why}`,
  // Used as the `why` of `startFailed`, so the person reads both parts in one line. The code is
  // looked at before the error itself.
  notRun: (code: string) => `Gemini 프로세스를 실행하지 못했어요(${code})`,
  limit: 'Gemini 사용 한도에 닿았어요 — 다른 모델을 고르거나 잠시 뒤 다시 보내 주세요',
  noCredit: 'Gemini API 크레딧이 모자라요 — 충전한 뒤 다시 보내 주세요',
  badKey: 'Gemini API 키가 맞지 않거나 막혔어요 — PC의 설정 › 하네스·도구에서 키를 다시 넣어 주세요',
  unreadable:
    'Gemini가 파일이나 그림을 읽지 못해 멈췄어요 — 암호가 걸려 있으면 풀고, 아니면 다른 형식으로 다시 보내 주세요. 다음 말에도 이러면 새 대화에서 이어 가 주세요',
  tooLong: '대화와 첨부가 너무 길어서 Gemini가 다 읽지 못해요 — 새 대화에서 나누어 시켜 주세요',
  noCountry:
    'Google이 지금 접속한 나라에서는 Gemini를 열지 않아요 — VPN을 쓰고 있으면 끄고 다시 보내거나, 새 대화에서 다른 AI를 골라 주세요',
  modelGone: 'Gemini가 이 모델을 더는 내놓지 않아요 — 다른 모델을 고른 뒤 다시 보내 주세요',
  // The reason is inserted unchanged, as a paragraph of its own after an empty line.
  refused: (why: string) => `Gemini가 이 요청을 받지 않았어요 — Google이 알려 준 이유예요\n\n${why}`,
  serverDown: 'Gemini 서버가 지금 답하지 못해요 — 잠시 뒤 다시 보내 주세요',
  noConnection: 'Gemini에 연결하지 못했어요 — 인터넷 연결을 확인한 뒤 다시 보내 주세요',
  retrying: 'Gemini가 답하지 못해 다시 해 보고 있어요 — 사용 한도나 인터넷 연결을 확인해 주세요',
  noAnswer: 'Gemini CLI가 응답하지 않아요',
  policy: 'Gemini가 승인을 묻지 않는 모드로 시작돼 멈췄어요 — Gemini 설정의 기본 승인 모드를 확인해 주세요',
  edited: '고친 입력으로는 Gemini의 요청을 허용할 수 없어서 거절했어요',
  stopped: 'Gemini가 응답하지 않아 멈춤으로 끝냈어요 — 다시 보내면 이어서 해요',
  ended: 'Gemini 프로세스가 끝났어요',
  noImage: '이 Gemini는 그림을 받지 못해 글만 보냈어요',
  gateFailed: 'Gemini를 시작해도 되는지 확인하지 못했어요 — 앱을 다시 시작해 주세요',
  stoppedStarting: 'Gemini를 여는 중에 멈췄어요 — 다시 보내면 이어서 해요',
  reopening: 'Gemini가 대화를 다시 여는 중…',
  unasked:
    'Gemini가 묻지 않고 파일을 고치거나 명령을 실행하려 했는데, 앱이 그대로 허용할 수 있는 일로 확인되지 않아 대화를 멈췄어요 — Gemini 설정에 자동 허용 규칙이 있으면 지운 뒤 다시 보내 주세요',
  agyGated:
    '이 대화의 Gemini(Antigravity CLI)는 설정에 따라 묻지 않고 파일을 고치거나 명령을 실행할 수 있어서, 승인 모드가 모두 허용이고 내가 보낸 턴일 때만 보내요 — 승인 모드를 모두 허용으로 바꾸거나 새 대화에서 보내 주세요',
  outOfTurn:
    'Gemini(Antigravity CLI)가 보낸 일이 없는데 파일을 읽거나 고치거나 명령을 실행하려 해서 멈췄어요 — 다시 보내면 이어서 해요',
  // A notice, not a failure: the message did go out, but with the default model.
  noModel: (model: string) => `이 계정의 Gemini에는 ${model} 모델이 없어서 기본 모델로 보냈어요`,
  // Here the message went out with the model that was already in use, not with the default one.
  modelFailed: (model: string) => `Gemini 모델을 ${model}(으)로 바꾸지 못해 지금 모델로 보냈어요`,
}

/** Shown instead of an answer, by the program's stop reason. */
export const ACP_NOTE: Partial<Record<string, string>> = {
  refusal: 'Gemini가 이 요청에 답하기를 거절했어요',
  max_tokens: 'Gemini의 답이 길이 한도에 닿아 중간에 멈췄어요',
}

/** Why the settings of the `gemini` program keep us from starting it. */
export const ACP_SETTINGS_COPY = {
  // `what` is a settings key such as `tools.allowed`, or `policyRule` for a rule in a policy file.
  // The tests match parts of this sentence, so a new wording must be changed there too.
  autoAllow: (file: string, what: string) =>
    `Gemini 설정이 파일 고치기나 명령 실행을 묻지 않고 하게 되어 있어서 시작하지 않았어요 — ${file}의 ${what}을(를) 지운 뒤 다시 보내 주세요`,
  policyRule: 'decision = "allow" 규칙',
  // `startFailure` shows such a refusal alone, so it has to be a complete message that names the
  // file.
  unreadable: (file: string) =>
    `Gemini 설정 파일을 읽지 못해서 시작하지 않았어요 — ${file}을(를) 확인해 주세요`,
}
