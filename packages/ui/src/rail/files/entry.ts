import { FolderIcon, lazyComponent } from '../../kit'
import type { RailTab } from '../rail-tab'
import { RAIL_LABEL } from '../texts'
import { useNewFiles } from './use-new-files'

export const filesTab: RailTab = {
  id: 'files',
  label: RAIL_LABEL.files,
  icon: FolderIcon,
  useStatus({ chat }, open) {
    useNewFiles(chat.state, open)
    return { offered: true, mark: chat.state.createdFiles.length > 0 ? 'new' : undefined }
  },
  body: lazyComponent(async () => (await import('./files-tab')).FilesTab),
}
