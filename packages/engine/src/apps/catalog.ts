/*
 * Holds the fixed data of the built-in apps, while `AppStore` holds which of them are on.
 * `AppStore.list` goes through the entries in this order, leaves out `skill`, copies `needs` and
 * adds `installed`, so the order here is also the order that callers see. `deniedSkills` goes
 * through the same entries and denies the skill of each app that is off. An entry without a skill
 * adds nothing there, so switching that app changes no skill.
 */
import type { AppEntry } from '@pelmoria/contract'

/**
 * `installed` is left out because it is state: the store works it out anew for each list.
 */
interface CatalogApp extends Omit<AppEntry, 'installed'> {
  /** The skill that agents may use only while the app is on. */
  skill?: string
}

/** The larger features that a person switches on, in the order of `APP_IDS`. */
export const APP_CATALOG: readonly CatalogApp[] = [
  {
    id: 'image',
    name: 'ImagePelmoria',
    description: '광고·썸네일·제품 사진을 AI가 노드 그래프로 만들고 고쳐요',
    needs: ['OpenAI 또는 Google 키(내 키나 pelmoria 크레딧)', '로컬 GPU 워커는 고를 때만'],
    skill: 'pelmoria:imagepelmoria',
  },
  {
    id: 'video',
    name: 'VideoPelmoria',
    description: '짧은 광고·티저·사진 움직이기를 같은 그래프로 영상으로 만들어요',
    needs: [
      'BytePlus·Kling·fal·Google 중 하나의 키',
      '자르기·잇기·소리 섞기에는 ffmpeg',
      '프리비즈(장면 렌더)에는 Blender (선택)',
    ],
    skill: 'pelmoria:videopelmoria',
  },
  {
    id: 'tax',
    name: 'TaxPelmoria',
    description: '3.3% 프리랜서의 수입·원천징수·보험료를 정리하고, 올해 세금과 실수령을 미리 계산해요',
    needs: ['참고용 계산이에요 — 신고 전에 세무사 확인을 권해요'],
    skill: 'pelmoria:taxpelmoria',
  },
  {
    id: 'dispatch',
    name: '지시함',
    description:
      '내 원격 PC에 깐 파견 에이전트에게 점검을 지시하고 보고를 받아요 — 켜면 네트워크 화면에 파견 PC가 붙어요. 늘 켜 두는 중앙 PC에서만 켜세요',
    needs: ['이 PC의 pelmoria-network', '원격 PC마다 현장에서 한 번 `agent pair`'],
  },
  {
    id: 'cards',
    name: '명함첩',
    description: '명함을 폰으로 찍으면 칸별로 읽어 PC에 모아 두고, 이름·회사로 찾아요',
    needs: ['CLOVA 명함 OCR 키는 고를 때만 — 없으면 Claude가 읽어요'],
  },
  {
    id: 'slides',
    name: 'SlidePelmoria',
    description: 'AI와 함께 발표자료를 만들고, 장마다 고치고, 발표하고, PDF·PPTX로 내보내요',
    needs: ['키는 필요 없어요 · 이 PC 앱에서만 써요'],
    skill: 'pelmoria:slidepelmoria',
  },
  {
    id: 'meeting',
    name: '회의',
    description: '회의를 녹음하고, 녹음하면서 받아쓰고, 끝나면 화자별 회의록을 만들어요 — 모두 이 PC에서',
    needs: [
      '설치하면 받아쓰기 모델(약 1.6GB)과 실행 환경(약 260MB)을 내려받아요',
      '마이크 · 이 PC에서만 받아써요',
    ],
  },
]
