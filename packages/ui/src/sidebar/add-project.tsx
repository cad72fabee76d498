import {
  BranchIcon,
  Button,
  EmptyState,
  FolderIcon,
  IconButton,
  Menu,
  MenuItem,
  PlusIcon,
  usePopup,
} from '../kit'
import { UI } from '../texts'

type MenuProps = {
  /** Absent where no folder can be chosen. */
  onFolder?: () => void
  onGithub: () => void
}

export const AddProjectMenu = ({ onFolder, onGithub }: MenuProps) => {
  const popup = usePopup('menu')
  return (
    <>
      <IconButton {...popup.button} label={UI.addProject}>
        <PlusIcon size={16} />
      </IconButton>
      <Menu popup={popup} label={UI.addProject}>
        {onFolder && (
          <MenuItem icon={<FolderIcon size={16} />} onClick={onFolder}>
            {UI.openFolder}
          </MenuItem>
        )}
        <MenuItem icon={<BranchIcon size={16} />} onClick={onGithub}>
          {UI.fromGithub}
        </MenuItem>
      </Menu>
    </>
  )
}

/** Explains projects to a new person, with a button for the first one where a folder can be chosen. */
export const NoProjects = ({ onFolder }: { onFolder?: () => void }) => (
  <EmptyState
    className="rounded-xl border"
    action={
      onFolder && (
        <Button variant="primary" onClick={onFolder}>
          <FolderIcon size={14} />
          {UI.openFolder}
        </Button>
      )
    }
  >
    {UI.emptyProjects}
  </EmptyState>
)
