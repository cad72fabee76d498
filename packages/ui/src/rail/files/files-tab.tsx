import { startFileDrag } from '../../chat'
import { Button, FileIcon, rovingList, tooltip } from '../../kit'
import { fileName } from '../file-name'
import type { RailProps } from '../rail-tab'
import { FILES_COPY } from './texts'

/** The files that the agent made or changed in this conversation. */
export const FilesTab = ({ shell, chat, project }: RailProps) => {
  const files = chat.state.createdFiles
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
                <Button variant="ghost" size="sm" onClick={() => shell.openPath(path)}>
                  {FILES_COPY.open}
                </Button>
                <Button variant="ghost" size="sm" onClick={() => shell.showInFolder(path)}>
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
