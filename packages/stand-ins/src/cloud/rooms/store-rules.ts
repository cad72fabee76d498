// The access rules of the document store.
import { type Documents, membersOf, type Write } from './documents'

/** A former member can still read the room's own document. Otherwise they could not learn that they were removed. */
export const mayRead = (documents: Documents, userId: string, path: string): boolean => {
  const [root, roomId = '', collection] = path.split('/')
  const entry = membersOf(documents, roomId)[userId]
  return root === 'rooms' && (collection ? entry === true : entry !== undefined)
}

export const mayWrite = (documents: Documents, userId: string, { path, data, merge }: Write): boolean => {
  const [root, roomId = '', collection, id] = path.split('/')
  if (root !== 'rooms' || membersOf(documents, roomId)[userId] !== true) return false
  const existing = documents.get(path)
  switch (collection) {
    case undefined:
      return merge === true && Object.keys(data ?? {}).join() === 'lastMessageAt'
    case 'messages':
    case 'images':
      if (data === null) return !existing || existing.data.author === userId
      return !existing && data.author === userId && (collection === 'images' || data.kind === 'text')
    case 'reads':
    case 'typing':
      return id === userId
    default:
      return false
  }
}
