export { AccountStore } from './account-store'
export { AccountUsage } from './account-usage'
export { loginNewAccount, refreshLogin } from './claude-login'
export { type LoginIdentity, tokenIdentity } from './identity'
export { LoginApi } from './login-api'
export { accountMethods } from './methods'
export { throttleRenewals } from './renewals'
export { ResetClaims } from './reset-claims'
export { type ClaimDeps, type ClaimOutcome, useResetCoupon } from './reset-coupon'
export { restoreDisplay } from './restore-display'
export {
  decideSwitch,
  isLimit,
  type LimitEvent,
  limitUntil,
  pickNext,
  SESSION_WINDOW_MS,
  type SwitchDecision,
} from './switch-policy'
export { fetchUsage, type UsageRead } from './usage'
