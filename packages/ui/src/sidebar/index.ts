export { AccountSummary } from './account-summary'
export { Sidebar } from './sidebar'
