/** What the person reads about choosing and using an AI. */
export const PROVIDER_COPY = {
  locked: '이 대화는 이미 시작해서 AI를 바꿀 수 없어요 — 다른 AI는 새 대화에서 골라요',
  notHere: '이 대화에서는 AI를 고를 수 없어요(Claude 고정)',
  // Offers both forms of the particle, 은 and 는, because the right one depends on the last sound of
  // `feature`, which differs from call to call.
  claudeOnly: (feature: string) => `${feature}은(는) Claude 대화에서만 돼요`,
  // `name` is followed by 에, which has the same form after a vowel and a consonant, so any name
  // fits.
  needLogin: (name: string) =>
    `이 PC의 ${name}에 로그인되어 있지 않아요 — PC의 설정 › 하네스·도구에서 로그인해 주세요`,
  agyLogin:
    'Antigravity CLI(agy)에 로그인되어 있지 않아요 — 터미널에서 agy acp --login 을 열어 구글 계정으로 로그인한 뒤 다시 확인해 주세요',
  geminiLogin:
    "Gemini에 로그인되어 있지 않아요 — PC에서 'API 키로 켜기'를 누르고 Gemini API 키를 넣으면 쓸 수 있어요(쓴 만큼 과금). 개인 구글 계정 로그인은 구글이 막았어요",
  geminiKeyOffer: 'API 키로 켤 수 있어요 — 키는 이 PC의 비밀 보관함에 두고, 쓴 만큼 그 키로 과금돼요',
  // The space after `keyPage` keeps the Korean particle from running into the inserted text.
  geminiNeedKey: (keyPage: string) =>
    `Gemini API 키를 붙여 넣어 주세요 — 이 PC의 비밀 보관함에 저장해요(키는 ${keyPage} 에서 받아요)`,
  geminiBadKey: 'Gemini API 키 모양이 아니에요 — 공백·줄바꿈 없이 키만 붙여 넣어 주세요',
  // `item` is the name that is already taken by an entry of another kind. The text asks for that
  // entry to be renamed, so `item` must be spelled as the person sees it in the list.
  geminiNameTaken: (item: string) =>
    `비밀 보관함에 이름이 ${item}인 다른 종류의 항목이 있어요 — 왼쪽 목록의 비밀 보관함에서 이름을 바꾼 뒤 다시 켜 주세요`,
  geminiVaultClosed:
    '이 PC의 비밀 보관함을 쓸 수 없어서 켜지 못했어요 — 왼쪽 목록의 비밀 보관함을 확인해 주세요',
  geminiKeyOn: 'Gemini 대화에 보관함의 API 키를 써요 — 쓴 만큼 그 키로 과금돼요',
  geminiKeyOff: 'Gemini 대화에 API 키를 쓰지 않아요 — 이미 열려 있는 Gemini 대화는 닫힐 때까지 그대로 써요',
  // `type` is the sign-in method now selected in `file`. Both are shown because one of the two
  // ways out is to edit that file by hand.
  geminiOtherAuth: (file: string, type: string) =>
    `Gemini 설정(${file})에 다른 로그인 방식(${type})이 골라져 있어서 API 키를 쓰지 않아요 — 터미널에서 gemini를 열어 /auth에서 'Use Gemini API Key'를 고르거나, 그 파일의 security.auth.selectedType 줄을 지운 뒤 다시 확인해 주세요`,
  geminiKeyFromEnv:
    '이 PC는 환경 변수 GEMINI_API_KEY로 Gemini를 써요 — 끄려면 그 변수를 지운 뒤 앱을 다시 열어 주세요',
  noCodex: 'GPT(Codex)를 이 PC에서 찾지 못했어요 — Codex CLI를 설치하고 로그인한 뒤 다시 보내 주세요',
  noNode: 'Codex는 있는데 실행할 Node.js를 찾지 못했어요 — Node.js를 설치한 뒤 다시 보내 주세요',
  notYet: '이 버전에서는 아직 쓸 수 없어요',
  unknownAi: '알 수 없는 AI예요',
}

/** What the person reads about the Gemini program of this PC. */
export const GEMINI_COPY = {
  notInstalled:
    '이 PC에 Gemini CLI가 없어요 — 터미널에서 npm install -g @google/gemini-cli 로 설치한 뒤 다시 확인해 주세요',
  noNode: 'Gemini CLI는 있는데 실행할 Node.js를 찾지 못했어요 — Node.js를 설치한 뒤 다시 확인해 주세요',
  reads: '이 AI는 이 PC의 파일을 묻지 않고 읽을 수 있어요',
  billed: 'API 키로 과금돼요',
  trust:
    '앱 도구(화면 카드·브라우저·스레드 등)는 Gemini가 신뢰한 폴더에서만 써요 — 터미널에서 그 폴더로 가 gemini를 한 번 열고 폴더를 신뢰한다고 골라 주세요',
  agy: 'Antigravity CLI(agy)로 대화해요',
  noSuchModel: '이 PC의 Gemini가 지금 내놓는 모델이 아니에요 — 모델 목록을 다시 열어 골라 주세요',
}

/** Results of storing or deleting the Gemini key. */
export const GEMINI_KEY_COPY = {
  savedBoth: 'Gemini 키를 저장했어요 — 이미지·음성·의견과 Gemini 대화에 같이 써요',
  // Half a success: the key is stored, but chats do not use it. `why` follows the dash and ends
  // the message, so it has to be a complete text for the person.
  chatNotOn: (why: string) => `Gemini 키를 저장했지만 Gemini 대화에는 켜지 못했어요 — ${why}`,
  // The reverse half: chats use the key, but storing it for images, speech and opinions failed.
  keychainFailed: (why: string) =>
    `Gemini 대화에는 켰지만 이미지·음성·의견용으로는 저장하지 못했어요 — ${why}`,
  clearedBoth: 'Gemini 키를 지웠어요 — 이미지·음성·의견과 Gemini 대화 둘 다에서요',
  chatNotCleared: 'Gemini 키를 지웠지만 비밀 보관함의 대화용 키는 지우지 못했어요 — 보관함이 잠겨 있어요',
}
