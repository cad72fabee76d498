import { FOREIGN_PAGES } from '@pelmoria/contract'

/** Whether an embedded page has the focus. The window itself then receives no key events. */
export const foreignFrameHasFocus = (): boolean => document.activeElement?.matches(FOREIGN_PAGES) === true
