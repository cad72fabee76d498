/** Requests of an older app server, which expects other words in the answer. */
const OLDER_REQUESTS: readonly string[] = ['applyPatchApproval', 'execCommandApproval']

export const decisionAnswer = (method: string, allowed: boolean): object => {
  if (OLDER_REQUESTS.includes(method)) return { decision: allowed ? 'approved' : 'denied' }
  return { decision: allowed ? 'accept' : 'decline' }
}

/** Answers to requests that are declined without asking the person. */
export const DECLINED: Record<string, object> = {
  'item/permissions/requestApproval': { permissions: {}, scope: 'turn' },
  'mcpServer/elicitation/request': { action: 'decline', content: null },
  'item/tool/requestUserInput': { answers: {} },
}
