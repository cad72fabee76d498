/**
 * Holds the Korean wording for the decisions, with functions where a count or name goes in.
 */
export const DECISIONS_COPY = {
  zun: '타모',
  room: '팀 방',
  other: '그 밖의 대화',
  title: '결정함',
  oldHead: '**오래 기다린 것** (3일 넘게)',
  days: (n: number) => `${n}일째`,
  hours: (n: number) => (n < 1 ? '방금' : `${n}시간째`),
  waiting: (n: number) => `**결정함에 ${n}개가 기다려요**`,
  // `filter(Boolean)` drops a part whose count is 0, and its separator too.
  heldBack: (snoozed: number, aside: number) =>
    `${[snoozed > 0 && `미룬 것 ${snoozed}개`, aside > 0 && `안 할래 ${aside}개`].filter(Boolean).join(' · ')}는 재촉에서 뺐어요`,
  group: (name: string, n: number) => `${name} ${n}개`,
  pm: (brief: string) => ` — PM: ${brief}`,
  oldestHead: '**가장 오래된 것**',
  yesterday: (n: number) => `어제 처리한 것 ${n}개`,
  where: '결정함에서 답하고, 오래 기다린 것은 미루거나 안 할래로 재촉에서 뺄 수 있어요.',
} as const
