export { OFFICE } from './texts'
export { hideFromTeam, hidingSupported, useHidingSupported, useOfficeView } from './use-office-view'
