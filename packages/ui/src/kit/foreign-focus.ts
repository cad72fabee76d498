import { FOREIGN_PAGES } from '@pelmoria/contract'

/** Whether the keys go to a foreign page. The window itself then hears none of them. */
export const foreignFrameHasFocus = (): boolean => document.activeElement?.matches(FOREIGN_PAGES) === true
