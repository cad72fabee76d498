import type { EngineClient, ProjectView } from '@pelmoria/contract'
import { Dialog, IconButton, XIcon } from '../kit'
import { UI } from '../texts'
import { GithubAccess } from './github-access'
import { RepoChoice } from './repo-choice'
import { useGithub } from './use-github'

type Props = { client: EngineClient; onClose: () => void; onImported: (project: ProjectView) => void }

/** Imports a GitHub repository as a project of this PC. */
export const GithubImportSheet = ({ client, onClose, onImported }: Props) => {
  const github = useGithub(client)
  return (
    <Dialog label={UI.fromGithub} className="text-sm">
      <header className="mb-3 flex items-center justify-between">
        <h2 className="text-lg font-semibold">{UI.fromGithub}</h2>
        <IconButton label={UI.close} className="-mr-2" onClick={onClose}>
          <XIcon size={16} />
        </IconButton>
      </header>
      <GithubAccess github={github}>
        {({ login }) => <RepoChoice key={login} client={client} login={login} onImported={onImported} />}
      </GithubAccess>
    </Dialog>
  )
}
