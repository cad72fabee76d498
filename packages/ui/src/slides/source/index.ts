export { editorElements, mapSelection, notesOf } from './slide-source'
export { type ThemeVar, type ThemeVars, themeVars } from './theme-vars'
