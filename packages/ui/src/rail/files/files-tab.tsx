import { VIEWABLE_FILE } from '@pelmoria/contract'
import { useState } from 'react'
import { startFileDrag } from '../../chat'
import { Button, FileIcon, mayTakeFocus, rovingList, tooltip } from '../../kit'
import { fileName } from '../file-name'
import type { RailProps } from '../rail-tab'
import { FileView } from './file-view'
import { FILES_COPY } from './texts'

/** The files that the agent made or changed in this conversation. */
export const FilesTab = ({ client, shell, chat, project }: RailProps) => {
  const { key, createdFiles: files } = chat.state
  const [chosen, setChosen] = useState<{ key: string; path: string; reading: boolean }>()
  if (chosen?.reading && chosen.key === key) {
    const back = () => setChosen({ ...chosen, reading: false })
    return <FileView client={client} sessionKey={key} path={chosen.path} shell={shell} onBack={back} />
  }

  const open = (path: string) =>
    key !== null && VIEWABLE_FILE.test(path) ? setChosen({ key, path, reading: true }) : shell?.openPath(path)
  return (
    <>
      <h3 className="text-xs text-muted-foreground">{FILES_COPY.changed(files.length)}</h3>
      <ul ref={rovingList} className="mt-2 flex flex-col gap-1">
        {files.map((path) => (
          <li
            key={path}
            draggable
            onDragStart={(event) => startFileDrag(event, path, project?.dir)}
            className="text-sm"
          >
            <p {...tooltip(path)} className="flex items-center gap-2">
              <FileIcon size={14} className="shrink-0 text-muted-foreground" />
              <span className="truncate">{fileName(path)}</span>
            </p>
            {shell && (
              <div className="ml-3 flex">
                <Button
                  variant="ghost"
                  size="sm"
                  autoFocus={path === chosen?.path && mayTakeFocus()}
                  aria-description={fileName(path)}
                  onClick={() => open(path)}
                >
                  {FILES_COPY.open}
                </Button>
                <Button
                  variant="ghost"
                  size="sm"
                  aria-description={fileName(path)}
                  onClick={() => shell.showInFolder(path)}
                >
                  {FILES_COPY.showInFolder}
                </Button>
              </div>
            )}
          </li>
        ))}
      </ul>
    </>
  )
}
