export { type CheckContext, type CheckDefinition, defineCheck } from './check-definition'
export { CheckStore } from './runner/check-store'
