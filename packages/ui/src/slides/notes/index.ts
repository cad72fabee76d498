export { NotesEditor, useNotesSaves } from './notes-editor'
export { NOTES_COPY } from './texts'
