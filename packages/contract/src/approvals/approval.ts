export type ApprovalStatus = 'pending' | 'approved' | 'edited' | 'declined' | 'interrupted'
export type ApprovalDecision = 'approve' | 'edit' | 'decline'

/** What runs without a card: everything, everything but destructive or outgoing calls, or only harmless reads. */
export const APPROVAL_MODES = ['all', 'auto', 'ask'] as const
export type ApprovalMode = (typeof APPROVAL_MODES)[number]

export interface Approval {
  id: string
  sessionKey: string
  tool: string
  summary: string
  input: unknown
  status: ApprovalStatus
  /** The command rule that the always-allow choice of this card would remember. */
  rule?: string
  /** The always-allow choice of this card may be given only at the PC. */
  rememberPcOnly?: true
  /** The card can be allowed or declined but not edited. */
  noEdit?: true
  /** The standing grant that this card offers, in words. */
  grantOffer?: string
  /**
   * The agent continued without waiting for the answer. If the person allows the call, it runs in a turn of its own.
   */
  late?: true
}

/** The card that asks whether this PC continues the unattended work of the PC from which its data were copied. */
export const COPIED_DATA_TOOL = 'pc:copied-data'

const QUESTION_TOOLS = ['AskUserQuestion', 'pelmoria_pm_ask']

/** Whether the approval asks the person to choose answers, not to consent. */
export const isQuestionCard = (tool: string) => QUESTION_TOOLS.includes(tool)
