import { FolderIcon, lazyComponent } from '../../kit'
import type { RailTab } from '../rail-tab'
import { RAIL_LABEL } from '../texts'

export const filesTab: RailTab = {
  id: 'files',
  label: RAIL_LABEL.files,
  icon: FolderIcon,
  useStatus: ({ chat }) => ({ offered: true, mark: chat.state.createdFiles.length > 0 ? 'new' : undefined }),
  body: lazyComponent(async () => (await import('./files-tab')).FilesTab),
}
