/** The maximum length of any proposed file. */
export const MAX_RULE_CHARS = 64_000
/** The maximum length of a diff on a card or in a note. A longer one is cut there, and refused if it changes code. */
export const DIFF_CHARS = 6000
/** A rule file may not grow beyond this length. */
export const RULES_MAX_CHARS = 6000
/** The maximum length of the replacement in one edit of a rule file. The text to find may be twice as long. */
export const RULE_EDIT_CHARS = 1500
