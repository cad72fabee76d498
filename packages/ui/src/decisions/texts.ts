const HOUR_MS = 3_600_000

export const DECISIONS_UI = {
  title: '결정함',
  lead: '모든 프로젝트에서 내 답을 기다리는 승인과 질문이 여기 모여요. 여기서 답하면 그 대화로 바로 가요. 미루기와 안 할래는 재촉에서만 빼요 — 카드는 답할 때까지 그대로 있어요.',
  loading: '불러오는 중…',
  empty: '기다리는 것이 없어요',
  emptyHint: '새 승인이나 질문이 생기면 여기에 나타나요.',
  old: '오래 기다린 것',
  oldHint: '3일 넘게 기다렸어요. 지금 답하거나, 미루거나, 재촉에서 빼 주세요.',
  count: (n: number) => `${n}개`,
  badge: (n: number) => `기다리는 것 ${n}개`,

  pm: 'PM',
  pmDone: '한 것',
  pmNext: '다음',
  pmOpen: 'PM 대화 열기',

  open: '대화 열기',
  snooze: '미루기',
  snoozeTo: '언제까지 미룰까요',
  choice: { evening: '오늘 저녁', morning: '내일 아침', week: '다음 주' },
  aside: '안 할래',
  asideTitle: '재촉에서 빼요. 카드는 거절되지 않고 그대로 있어요.',
  back: '되돌리기',
  show: '카드 보기',
  hide: '접기',
  snoozed: (until: string) => `${until}까지 미뤘어요`,
  asideOn: '안 할래 — 재촉에서 뺐어요',
  failed: '답하지 못했어요. 대화에서 다시 해 주세요.',
  stateFailed: '바꾸지 못했어요. 카드가 이미 답해졌을 수 있어요.',

  age: (ms: number) => {
    const hours = Math.floor(ms / HOUR_MS)
    if (hours >= 24) return `${Math.floor(hours / 24)}일째`
    return hours >= 1 ? `${hours}시간째` : '방금'
  },
} as const

export const OLD_UI = { answered: '답했어요', label: '오래 기다린 것 정리' } as const
