export { AccountStore } from './account-store'
export { AccountUsage } from './account-usage'
export { loginNewAccount, refreshLogin } from './claude-login'
export { tokenIdentity } from './identity'
export { LoginApi } from './login-api'
export { accountMethods } from './methods'
export { renewSparingly } from './renewals'
export { ResetClaims } from './reset-claims'
export { useResetCoupon } from './reset-coupon'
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
export { fetchUsage } from './usage'
