/*
 * Holds the Korean wording of the menus for choosing an AI and a model.
 */
import { withParticle } from '@pelmoria/contract'

/**
 * `names` is indexed by provider id, so a new id needs an entry here.
 */
export const PROVIDER_UI = {
  names: { claude: 'Claude', codex: 'GPT', gemini: 'Gemini' },
  pick: 'AI 고르기',
  // The form of the particle depends on the last sound of the name, so it cannot be written out
  // here.
  locked: (name: string) =>
    `이 대화는 ${withParticle(name, '로')} 시작했어요 — 시작한 뒤에는 바꿀 수 없어요. 다른 AI는 새 대화에서 골라요`,
  checking: '확인하는 중…',
  unknownNote: '확인하지 못했어요 — 골라 보면 PC가 알려 줘요',
  statusFailed: '이 PC에서 쓸 수 있는 AI를 확인하지 못했어요',
  retry: '다시 시도',
  failed: 'AI를 바꾸지 못했어요',
  useKey: 'API 키로 켜고 고르기',
  useKeyBilled: '쓴 만큼 Gemini API 키로 과금돼요',
  keyField: 'Gemini API 키',
  keyPlaceholder: '키를 붙여 넣어 주세요 (이 PC의 비밀 보관함에 저장)',
  keySave: '저장하고 켜기',
  lacks: {
    side: '곁질문은 Claude 대화에서만 돼요',
    skillsMenu: '스킬과 명령은 Claude 대화에서만 돼요',
    handoff: '자동 인계는 Claude 대화에서만 돼요',
    todos: '이 AI는 할 일 목록을 보내지 않아요',
  },
  noSteer: '앞 일을 하는 중이에요 · 끝나면 이어서 보내요',
} as const

/**
 * `none` also appears when loading the models failed.
 */
export const MODEL_UI = {
  pick: '모델 고르기',
  default: '기본 모델',
  defaultNote: 'Gemini가 정한 모델로 보내요',
  checking: '확인하는 중…',
  none: '이 PC의 Gemini에서는 모델을 고를 수 없어요',
  failed: '모델을 바꾸지 못했어요',
  next: '다음 메시지부터 이 모델로 보내요',
} as const
