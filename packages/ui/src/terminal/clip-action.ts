type Key = Pick<KeyboardEvent, 'code' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>

/** Which keys copy and paste. Compares their position on the keyboard, since a Korean layout reports other letters. */
export const clipAction = (key: Key, hasSelection: boolean, isMac: boolean): 'copy' | 'paste' | null => {
  const { code, ctrlKey, metaKey, shiftKey, altKey } = key
  if (altKey) return null
  if (code === 'Insert') return shiftKey ? 'paste' : ctrlKey ? 'copy' : null
  if (!(isMac ? metaKey : ctrlKey)) return null
  if (code === 'KeyV') return 'paste'
  // A plain Ctrl+C without a selection interrupts the program.
  return code === 'KeyC' && (hasSelection || shiftKey) ? 'copy' : null
}
