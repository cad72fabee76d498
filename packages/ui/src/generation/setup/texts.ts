// The texts of the settings of generation, in the cards of the image and video apps.
import {
  type ImageProvider,
  type KeySource,
  type LocalDevice,
  type LocalWorkerState,
  type VideoProvider,
  withParticle,
} from '@pelmoria/contract'

/**
 * The tables below use `satisfies` with this union, so a provider without a text is a type error
 * while the texts keep their literal types.
 */
type Provider = ImageProvider | VideoProvider

/**
 * `ImageLimitsSection` looks up `day`, `conversation` and `auto` by the names of its amounts, so
 * these three keys must stay equal to those of `amountsOf`.
 */
export const LIMITS = {
  title: 'ImagePelmoria 비용 한도',
  lead: '이 PC에서 이미지 모델에 쓰는 돈의 한도예요. 넘을 실행은 ‘모두 허용’이어도 먼저 물어봐요. 폰에서 누른 다시 실행도 같아요.',
  day: '하루 한도',
  conversation: '대화 하나의 한도',
  accept: '내 다른 PC가 보낸 실행을 이 PC에서 받기',
  auto: '그중 묻지 않고 돌릴 금액 (하루)',
  autoHint:
    '다른 PC가 보낸 실행은 이 PC의 키로 내요. 돈이 드는 실행은 이 금액까지만 묻지 않고, 넘으면 이 PC에 승인 카드가 떠요 (0이면 매번 물어요).',
  save: '한도 저장',
  saved: '저장했어요',
} as const

/**
 * `KeyRow` looks up `provider`, `placeholder` and `where` by the provider's id, so a new provider
 * needs an entry in each of the three.
 */
export const KEYS = {
  title: 'ImagePelmoria 모델 키',
  lead: '이미지를 만들 때 쓰는 내 키예요(BYOK). 이 PC의 키체인에 잠가 두고, 그 회사에 요청할 때만 꺼내요 — pelmoria 서버로는 가지 않아요.',
  videoTitle: 'VideoPelmoria 모델 키',
  videoLead:
    '영상을 만들 때 쓰는 내 키예요. Google(Gemini 영상)은 위의 Google 키를 같이 써요 — 영상은 pelmoria 크레딧이 아니라 내 키로만 불러요.',
  provider: {
    openai: 'OpenAI (GPT Image)',
    google: 'Google (Nano Banana)',
    byteplus: 'BytePlus ModelArk (Seedance 영상)',
    kling: 'Kling (영상)',
    fal: 'fal (Wan 영상 등)',
  } satisfies Record<Provider, string>,
  placeholder: {
    openai: 'sk-…',
    google: 'AIza…',
    byteplus: 'ModelArk API 키',
    kling: 'AccessKey:SecretKey',
    fal: 'fal 키',
  } satisfies Record<Provider, string>,
  where: {
    openai: 'platform.openai.com › API keys',
    google: 'aistudio.google.com › Get API key',
    byteplus: 'console.byteplus.com › ModelArk › API Key (Seedance 모델을 먼저 열어 두기)',
    kling: 'klingai.com › 개발자(API) › Access Key와 Secret Key를 콜론(:)으로 이어서',
    fal: 'fal.ai › Dashboard › Keys',
  } satisfies Record<Provider, string>,
  // Takes the display name and not the id: for `fal` it gets 'fal (Wan 영상 등)' and gives 'fal (Wan
  // 영상 등) 키'.
  field: (provider: string) => `${provider} 키`,
  set: '넣어 둠',
  unset: '없음',
  save: '키 저장',
  clear: '키 지우기',
  saved: '키를 저장했어요',
  cleared: '키를 지웠어요',

  source: { byok: '내 키', credits: 'pelmoria 크레딧' } satisfies Record<KeySource, string>,
  // Labels the switch between the two sources, again with the display name.
  sourceLabel: (provider: string) => `${provider} 결제 방식`,
  // The particle depends on how the source's name ends: '내 키' ends in a vowel and needs '로', '크레딧'
  // ends in a consonant and needs '으로'. It therefore cannot be fixed in the text.
  switched: (provider: string, source: string) => `${provider}: 이제 ${withParticle(source, '으로')} 불러요`,
  creditsNote:
    '키 없이 pelmoria의 키로 불러요 · 모델 회사 원가에 5%를 더해 선불 크레딧에서 빼요. 내 키는 지우지 않고 그대로 둬요.',
  // Expects an amount already formatted by `credits`. An unknown balance has its own text below,
  // so null never has to be written here.
  balance: (left: string) => `pelmoria 크레딧 잔액 ${left}`,
  balanceUnknown: 'pelmoria 크레딧 잔액을 불러오지 못했어요',
  signIn: 'pelmoria 크레딧을 쓰려면 먼저 pelmoria에 로그인해 주세요',
  topup: '충전은 아직 결제 연동 전이에요 · 필요하면 관리자에게 말해 주세요',
} as const

/**
 * `device` and `worker` are looked up by values from the status, and `satisfies` demands a text
 * for each of them.
 */
export const LOCAL_COPY = {
  title: '로컬 GPU 워커',
  lead: '이 PC의 GPU로 FLUX·Z-Image·SD 1.5를 돌려요. 비용이 들지 않고, 프롬프트와 이미지가 PC 밖으로 나가지 않아요. 고를 때만 설치해요.',
  device: {
    cuda: 'NVIDIA GPU (CUDA)',
    mps: 'Apple Silicon (MPS)',
    cpu: 'CPU — 아주 느려요',
  } satisfies Record<LocalDevice, string>,
  gpu: '장치',
  size: '설치 크기',
  // `size` comes from `sizeText` with its unit: 1536 megabytes arrive as '1.5GB' and read '약
  // 1.5GB'.
  sizeLine: (size: string) => `약 ${size} (Python과 PyTorch) · 모델은 처음 쓸 때 따로 받아요`,
  disk: '남은 디스크',
  where: '위치',
  noUv: 'uv가 없어서 설치할 수 없어요 — 설정 › 하네스·도구에서 uv를 먼저 설치해 주세요',
  recheck: '다시 확인',

  install: '설치…',
  consentTitle: '설치 확인',
  // Gets the same `envBytes` as the size row, so the question and the row name the same size.
  consent: (size: string, root: string) =>
    `약 ${size}를 받아 ${root}에 설치해요. 다른 프로그램의 Python은 건드리지 않아요.`,
  agree: '설치 시작',
  stop: '멈추기',
  // `device` is the text from the table above, not its key. The section adds the worker's state
  // after it.
  installed: (device: string, torch: string) => `설치됨 · ${device} · PyTorch ${torch}`,
  reinstall: '다시 설치',
  uninstall: '지우기…',
  uninstallTitle: '지우기 확인',
  uninstallConsent: '로컬 워커와 받은 모델을 모두 지워요. 그래프와 만든 이미지는 남아요.',
  uninstallAgree: '모두 지우기',
  uninstalling: '지우는 중…',
  log: '설치 기록',
  workerLabel: '워커',
  worker: {
    stopped: '쉬는 중',
    starting: '켜는 중',
    ready: '대기',
    busy: '만드는 중',
  } satisfies Record<LocalWorkerState, string>,

  models: '로컬 모델',
  download: '받기',
  removeModel: '지우기',
  ready: '받아 둠',
  missing: '아직 안 받음 (처음 쓸 때 받아요)',
  // Expects a whole percentage, not a fraction: `stateText` turns a progress of 0.456 into 45
  // first.
  downloading: (percent: number) => `받는 중 ${percent}%`,
  needToken: 'Hugging Face 토큰이 필요해요',
  // Takes gigabytes as a plain number and adds the unit, unlike the sizes above, which bring
  // theirs along.
  vram: (gb: number) => `GPU 메모리 ${gb}GB 권장`,
  license: '라이선스',

  token: 'Hugging Face 토큰',
  tokenLead:
    'FLUX.1 schnell은 모델 약관에 동의한 계정의 읽기 토큰으로 받아요. 토큰은 이 PC의 키체인에 두고 Hugging Face에만 보내요.',
  tokenPlaceholder: 'hf_…',
  tokenSet: '넣어 둠',
  tokenUnset: '없음',
  tokenSave: '토큰 저장',
  tokenClear: '토큰 지우기',
} as const

/**
 * `system` and `installed` both name a path, and differ in who put the program there.
 */
export const FFMPEG_UI = {
  title: 'VideoPelmoria 영상 도구 (ffmpeg)',
  lead: '영상 자르기·잇기·마지막 장면·소리 넣기와 결과 미리보기에 ffmpeg를 써요. 이 PC에 없으면 그 노드만 실패하고, 여기서 설치할 수 있어요.',
  system: (path: string) => `이 PC에 있는 ffmpeg를 써요 · ${path}`,
  installed: (path: string) => `pelmoria가 설치한 ffmpeg를 써요 · ${path}`,
  missing: '아직 없어요',
  // Only undefined leaves out the size: `install(undefined)` gives '설치', `install(30)` gives '설치
  // (약 30MB 받기)'.
  install: (mb: number | undefined) => (mb === undefined ? '설치' : `설치 (약 ${mb}MB 받기)`),
  installing: '받아서 확인하는 중…',
  remove: '지우기',
  source: '받는 곳: PyPI의 imageio-ffmpeg 0.7.0 (체크섬 확인) · ffmpeg는 LGPL/GPL',
  unsupported: '이 PC에 맞는 설치 파일이 없어요 · ffmpeg를 직접 설치해 PATH에 넣어 주세요',
} as const

/**
 * The keys of `how` are the values of `PLATFORMS` in the status view, so a platform added there
 * needs a guide here.
 */
export const BLENDER_UI = {
  title: 'Blender (프리비즈)',
  lead: 'blender 노드가 장면·카메라 움직임을 이 PC의 Blender로 렌더해 이미지·영상 모델의 참고로 써요. pelmoria는 Blender를 깔지 않아요.',
  // A null or empty version drops out with its separator: '/a' and null end in '· /a', while '/a'
  // and '4.2' end in '· /a · 4.2'.
  found: (path: string, version: string | null) =>
    `이 PC의 Blender를 써요 · ${path}${version ? ` · ${version}` : ''}`,
  missing: '아직 없어요 · blender.org에서 받을 수 있어요',
  how: {
    darwin: 'blender.org에서 받아 응용 프로그램 폴더에 넣거나 "brew install --cask blender"로 설치해요.',
    win32:
      '설치 파일로 기본 위치(Program Files)에 설치하거나 "winget install BlenderFoundation.Blender"로 설치해요.',
    linux: 'blender가 PATH에 있으면 돼요.',
  },
  recheck: '다시 찾기',
  script:
    'AI가 쓴 Blender 스크립트(파이썬)는 돌리기 전에 스크립트를 보여 주고 물어봐요 (‘모두 허용’이면 바로 돌아요).',
} as const
