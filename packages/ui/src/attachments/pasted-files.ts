/** The files of a paste. A spreadsheet copies its cells as a picture too, but whoever pastes them wants the words. */
export const pastedFiles = (data: Pick<DataTransfer, 'files' | 'getData'>): File[] => {
  const isCells = /<table\b/i.test(data.getData('text/html')) && data.getData('text/plain').trim() !== ''
  return isCells ? [] : [...data.files]
}
