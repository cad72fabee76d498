/** The shared texts of sub-agents. */
export const subagentTexts = {
  subagentRunning: '하위 작업 중',
  subagentFailed: '실패',
  subagentsFolded: (n: number) => `하위 ${n}`,
  foldSubagents: (parent: string) => `${parent}의 하위 작업 접기`,
  unfoldSubagents: (parent: string) => `${parent}의 하위 작업 펼치기`,
  subagentOf: (parent: string) => `${parent}의 하위 작업`,
  subagentBack: '대화로 돌아가기',
  subagentComposer: '이 하위 작업에 전할 말을 적어요',
  // Names the parent because the message goes to that conversation's AI, which passes it on, and
  // the answer arrives there too.
  subagentRelay: (parent: string) =>
    `보낸 말은 "${parent}" 대화의 AI가 이 하위 작업에 전해요 · 답도 그 대화에 와요`,
  subagentSent: (parent: string) => `"${parent}" 대화로 보냈어요`,
} as const
