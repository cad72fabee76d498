export { MailStore } from './mail-store'
