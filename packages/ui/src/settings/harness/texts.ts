/**
 * Holds the Korean wording of the harness settings in one constant object. Fixed texts are plain
 * strings, and texts that carry a version or a count are functions which the status lines call.
 * The two web addresses stand apart and are inserted into the texts that mention them, where the
 * tool list turns them into links.
 */
const UV_GUIDE = 'https://docs.astral.sh/uv/getting-started/installation/'
/**
 * Keep a space after either address when inserting it into a text. `WithLink` takes everything up
 * to the next white space as the address, so a Korean particle written directly behind it would
 * become part of the link.
 */
const GEMINI_KEY_PAGE = 'https://aistudio.google.com/app/apikey'

/**
 * `graphLine` indexes `graph` with the state of a graph, so a new state needs its own entry there.
 */
export const HARNESS_COPY = {
  title: '하네스·도구',
  on: 'pelmoria 하네스 · 모든 대화에 켜져 있어요',
  off: 'pelmoria 하네스 · 꺼져 있어요 — 새 대화부터 하네스 없이 시작해요',
  missing: '하네스 파일을 찾을 수 없어요 — 앱을 다시 설치해 주세요',
  toggle: '켜기',
  terminal: '터미널 Claude에도 설치',
  terminalConsent:
    '이 PC의 터미널 Claude 설정(~/.claude)에 pelmoria 플러그인을 추가해요. 터미널에서 여는 Claude에도 같은 hook·스킬이 실려요.',
  experience: '경험 기록',
  experienceLead:
    '일을 한 대화가 끝나면 다음에 옮겨 쓸 교훈 하나를 프로젝트의 .pelmoria/experience에 남기고, 새 대화가 읽어요 (작은 모델 한 번 호출).',

  // A null or empty version gives the bare word, so a tool whose version is unknown still reads as
  // installed.
  installed: (version: string | null) => (version ? `설치됨 ${version}` : '설치됨'),
  uvMissing: `없음 — 하네스 hook과 graphify에 필요해요. ${UV_GUIDE} 에서 설치해 주세요`,
  graphifyMissing: '없음 — 설치하면 Claude가 코드 구조를 그래프로 찾아요 (키·과금 없음)',
  // Shown by `graphifyLine` only when the installed version differs from the pinned one.
  graphifyPin: (pinned: string) => `최신 ${pinned}`,
  graphifyConsent: 'uv로 graphify를 이 PC의 사용자 도구 폴더에 설치해요.',
  install: '설치',
  consent: '설치 확인',
  agree: '설치하기',

  codexMissing: '없음 — 설치하면 Claude가 GPT 의견을 받을 수 있어요',
  codexLoggedIn: '로그인됨',
  codexLogin: '로그인',
  codexLoginFailed: '로그인을 시작하지 못했어요',

  geminiChat: 'Gemini 대화 — Gemini CLI',
  geminiChatMissing: 'Gemini CLI를 설치해 주세요',
  geminiUseKey: 'API 키로 켜기',
  geminiStopKey: 'API 키 쓰지 않기',
  geminiChatField: 'Gemini API 키 (이미지·음성·의견에도 같이 써요)',
  geminiChatPlaceholder: '키를 붙여 넣어 주세요 (이 PC의 비밀 보관함에 저장)',
  geminiChatSave: '저장하고 켜기',
  geminiKeyFailed: 'Gemini 설정을 바꾸지 못했어요',

  geminiKey: '키 있음',
  geminiNoKey:
    '키 없음 — `gemini-api configure`로 키를 넣으면 이미지·음성·다른 의견을 받을 수 있어요 (사용량만큼 과금)',
  geminiMissing: '없음 — 설치하면 이미지·음성·다른 의견을 받을 수 있어요 (사용량만큼 과금)',
  geminiNoKeyHere: `키 없음 — 키를 넣으면 이미지·음성·다른 의견과 Gemini 대화를 쓸 수 있어요 (사용량만큼 과금). ${GEMINI_KEY_PAGE} 에서 받아요`,
  geminiKeyEnv:
    '키 있음 — 환경 변수 GEMINI_API_KEY에서 읽어요. 바꾸려면 그 변수를 고치거나 지운 뒤 앱을 다시 열어 주세요',
  geminiField: 'Gemini API 키 (Gemini 대화에도 같이 써요)',
  geminiPlaceholder: 'AIza… (저장하면 다시 보이지 않아요)',
  geminiSave: '저장',
  geminiClear: '키 지우기',

  graphsTitle: '프로젝트 그래프·교훈',
  graph: { none: '그래프 없음', building: '만드는 중', fresh: '최신', stale: '낡음 — 코드가 바뀌었어요' },
  rebuild: '다시 만들기',
  // A count of 3 gives "교훈 3개", and 0 gives the words for no lessons.
  lessons: (count: number) => (count > 0 ? `교훈 ${count}개` : '교훈 없음'),
  openLessons: '교훈 폴더 열기',
  showLessons: '교훈 보기',
  hideLessons: '교훈 접기',
  dropLesson: '빼기',
  lessonsLead: '뺀 교훈은 새 대화에 보여 주지 않고 규칙 정리에도 쓰지 않아요. 파일은 폴더에 그대로 남아요.',
  lessonsGone: '남은 교훈이 없어요',
  lessonsOld: '이 PC 앱이 옛 버전이라 교훈 목록을 볼 수 없어요 — 앱을 업데이트해 주세요',
  lessonsFailed: '교훈을 불러오지 못했어요',
} as const
