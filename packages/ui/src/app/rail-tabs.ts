import { FolderIcon, InfoIcon, LayersIcon, ListChecksIcon, MessageQuestionIcon } from '../kit'
import { BackgroundTab } from '../rail/background-tab'
import { FilesTab } from '../rail/files-tab'
import { InfoTab } from '../rail/info-tab'
import type { RailTab } from '../rail/rail-tab'
import { noSideQuestions, SideQuestions } from '../rail/side/side-questions'
import { TodoBody } from '../rail/todo-body'
import { UI } from '../texts'

/** The tools beside a conversation, in the order of their buttons. */
export const TABS: RailTab[] = [
  {
    id: 'todos',
    label: UI.todos,
    icon: ListChecksIcon,
    offered: () => true,
    busy: ({ chat }) => chat.view?.workflows.some(({ status }) => status === 'running') === true,
    body: TodoBody,
  },
  {
    id: 'files',
    label: UI.files,
    icon: FolderIcon,
    offered: () => true,
    marked: ({ chat }) => chat.state.createdFiles.length > 0,
    body: FilesTab,
  },
  {
    id: 'side',
    label: UI.side.tab,
    icon: MessageQuestionIcon,
    offered: ({ chat }) => chat.state.key !== null,
    lacking: noSideQuestions,
    body: SideQuestions,
  },
  {
    id: 'tasks',
    label: UI.background.tab,
    icon: LayersIcon,
    offered: ({ chat, openSubagent }) => chat.state.key !== null && openSubagent !== undefined,
    body: BackgroundTab,
  },
  {
    id: 'info',
    label: UI.info,
    icon: InfoIcon,
    offered: ({ project }) => project !== undefined,
    body: InfoTab,
  },
]
