/** A stored login of the agent program, as pages see it. */
export interface AccountView {
  id: string
  /** "A", "B" and so on. */
  label: string
  emailMasked: string
  status: 'needs-check' | 'limited' | 'active' | 'standby'
  limitedUntil: number | null
  /** Percentage of the allowance used; null when unknown. */
  usagePct: number | null
}
