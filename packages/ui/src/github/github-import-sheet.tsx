import type { EngineClient, ProjectView } from '@pelmoria/contract'
import { Button, Dialog, XIcon } from '../kit'
import { UI } from '../texts'
import { GithubAccess } from './github-access'
import { RepoChoice } from './repo-choice'
import { useGithub } from './use-github'

type Props = { client: EngineClient; onClose: () => void; onImported: (project: ProjectView) => void }

/** Makes a repository of GitHub a project of this PC. */
export const GithubImportSheet = ({ client, onClose, onImported }: Props) => {
  const github = useGithub(client)
  return (
    <Dialog label={UI.github.import} className="text-sm">
      <header className="mb-3 flex items-center justify-between">
        <h2 className="text-lg font-semibold">{UI.github.import}</h2>
        <Button
          variant="ghost"
          className="-mr-2 w-8 px-0"
          aria-label={UI.close}
          title={UI.close}
          onClick={onClose}
        >
          <XIcon size={16} />
        </Button>
      </header>
      <GithubAccess github={github}>
        {(status) => (
          <RepoChoice key={status.login} client={client} status={status} onImported={onImported} />
        )}
      </GithubAccess>
    </Dialog>
  )
}
