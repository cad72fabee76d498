interface ConversationSettings {
  /** Conversations that nobody uses are archived. */
  autoHide: boolean
  /** Long conversations go on in new ones. */
  handoffAuto: boolean
  /** How long the Claude program keeps its records of conversations. */
  transcriptDays: number
}

export interface ConversationSettingMethods {
  'sessions.settings': (p: object) => ConversationSettings
  'sessions.setSettings': (p: { autoHide?: boolean; handoffAuto?: boolean }) => ConversationSettings
}
