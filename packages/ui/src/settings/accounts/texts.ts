/**
 * Holds the Korean wording for the accounts settings, with functions where a reason, label, time
 * or percentage has to be inserted.
 */
export const ACCOUNTS_COPY = {
  header: '한 계정이 한도에 닿으면 다음 계정으로 넘어가요. 하던 대화는 그대로 이어져요.',
  auto: '자동 전환',
  add: 'Claude 계정 추가',
  adding: '브라우저에서 로그인을 마쳐 주세요',
  addFailed: (why: string) => `계정을 추가하지 못했어요 · ${why}`,
  warning:
    '타모가 다른 계정으로 켜져 있는 동안엔 이 PC의 Claude 터미널이 그 계정 이름을 보여 줄 수 있어요 — 로그인 자체는 바뀌지 않아요',
  empty: '아직 추가한 계정이 없어요 · 지금은 이 PC에 로그인된 Claude 계정으로 일해요',
  name: (label: string) => `계정 ${label}`,
  active: '지금 쓰는 중',
  // Rounds to a whole number: 42.4 gives 42%, and 99.5 already gives 100%.
  usage: (percent: number) => `사용량 ${Math.round(percent)}%`,
  remove: '빼기',
  limited: '한도 닿음',
  limitedUntil: (time: string) => `한도 닿음 · ${time}에 다시 써요`,
  needsCheck: '확인 필요',
  standby: '대기 중',
} as const
