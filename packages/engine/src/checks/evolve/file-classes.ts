// The files that a proposal may change, by their path in the project, with "/" as separator.

export const AGENTS_MD = 'AGENTS.md'
export const CLAUDE_MD = 'CLAUDE.md'
/** The line with which CLAUDE.md imports AGENTS.md. */
export const AGENTS_IMPORT = '@AGENTS.md'

export const SKILL = /^\.claude\/skills\/[a-z0-9][a-z0-9-]{0,63}\/SKILL\.md$/
const SEG = '[A-Za-z0-9_][A-Za-z0-9._-]{0,99}'
const CODE = [
  /^(\.claude\/settings\.json|package\.json|\.oxlintrc\.json|eslint\.config\.[mc]?js)$/,
  new RegExp(`^(\\.claude/hooks|scripts|lint)(/${SEG}){1,4}$`),
  new RegExp(`^\\.claude/commands/${SEG}\\.md$`),
  new RegExp(`^(?!(.*/)?node_modules/)(${SEG}/){0,8}${SEG}\\.test\\.(tsx?|mts|m?js)$`),
]

export const isRules = (file: string): boolean => file === AGENTS_MD || file === CLAUDE_MD

/**
 * Files with instructions for agents. They are written without asking, unless git tracks a lesson, which may then come
 * from somebody else.
 */
export const isTarget = (file: string): boolean => isRules(file) || SKILL.test(file)

/** Files that contain code to run. They are written only after the person has approved the card. */
export const isCode = (file: string): boolean => CODE.some((shape) => shape.test(file))
