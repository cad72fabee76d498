export { type ModHost, openInNewWindow } from './mod-host'
export { ModBands, ModChips, ModToasts } from './mod-places'
export { modCommands } from './placed'
export { type ModList, useMods } from './use-mods'
