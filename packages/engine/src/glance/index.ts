export { type WaitContext, waitNotice } from './wait-notice'
