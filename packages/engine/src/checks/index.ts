export type { CheckContext, CheckDefinition } from './check-definition'
export type { GitRun } from './hygiene/git'
export type { GitState } from './hygiene/git-state'
export { CheckStore } from './runner/check-store'
