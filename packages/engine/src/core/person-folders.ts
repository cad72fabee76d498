import path from 'node:path'

/** On Linux the folders have names in the person's language. */
const IN_HOME = ['Downloads', 'Desktop', 'Documents', '다운로드', '바탕화면', '문서']
/** On many Windows PCs the desktop and documents folders are in OneDrive, with names in the person's language. */
const IN_ONEDRIVE = ['Desktop', 'Documents', '바탕 화면', '문서']

/** Where the person keeps documents: the downloads, the desktop and the documents. Not every PC has all of them. */
export const documentFolders = (home: string, oneDrive: string | undefined): string[] => [
  ...IN_HOME.map((name) => path.join(home, name)),
  ...(oneDrive ? IN_ONEDRIVE.map((name) => path.join(oneDrive, name)) : []),
]
