/** The words of what an agent has others do in the background. */
export const subagentTexts = {
  subagent: {
    back: '대화로 돌아가기',
    of: (parent: string) => `${parent}의 하위 작업`,
    running: '하위 작업 중',
    folded: (n: number) => `하위 ${n}`,
    fold: (parent: string) => `${parent}의 하위 작업 접기`,
    unfold: (parent: string) => `${parent}의 하위 작업 펼치기`,
    placeholder: '이 하위 작업에 전할 말을 적어요',
    passedOn: (parent: string) =>
      `보낸 말은 "${parent}" 대화의 AI가 이 하위 작업에 전해요 · 답도 그 대화에 와요`,
    sent: (parent: string) => `"${parent}" 대화로 보냈어요`,
  },
  background: {
    tab: '백그라운드',
    empty: '이 대화에서 띄운 하위 작업이 아직 없어요',
    running: '진행 중',
    done: (n: number) => `완료 ${n}`,
    failed: '실패',
    subagents: '하위 에이전트',
  },
} as const
