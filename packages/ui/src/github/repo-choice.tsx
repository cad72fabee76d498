import type { EngineClient, GithubRepo, ProjectView } from '@pelmoria/contract'
import { useEffect, useRef, useState } from 'react'
import { useAnswer } from '../client/use-answer'
import {
  Badge,
  classes,
  FailedState,
  fieldClass,
  LoadingState,
  Notice,
  rovingList,
  Spinner,
  tooltip,
} from '../kit'
import { UI } from '../texts'
import { GITHUB_COPY } from './texts'
import { isGithubChange } from './use-github'
import { useRepos } from './use-repos'

type Props = { client: EngineClient; login: string; onImported: (project: ProjectView) => void }

/**
 * Lists the repositories of the signed-in account or one of its organisations. A click on one imports it as a project.
 */
export const RepoChoice = ({ client, login, onImported }: Props) => {
  const { owners = [] } = useAnswer(client, 'github.owners', {}, isGithubChange).answer ?? {}
  const [chosen, setChosen] = useState(login)
  const owner = owners.includes(chosen) ? chosen : login
  const list = useRepos({ client, login, owner, onImported })
  const { repos, importing, refusal, importRepo } = list
  const [query, setQuery] = useState('')
  const wanted = query.trim().toLowerCase()
  const search = useRef<HTMLInputElement>(null)
  useEffect(() => search.current?.focus(), [])

  return (
    <>
      <div className="mt-3 flex gap-2">
        {owners.length > 1 && (
          <select
            aria-label={UI.ghOwner}
            value={owner}
            onChange={(event) => setChosen(event.target.value)}
            className={fieldClass('max-w-40')}
          >
            {owners.map((name) => (
              <option key={name} value={name}>
                {name === login ? GITHUB_COPY.me(name) : name}
              </option>
            ))}
          </select>
        )}
        <input
          ref={search}
          type="search"
          aria-label={UI.ghSearch}
          placeholder={UI.ghSearch}
          value={query}
          onChange={(event) => setQuery(event.target.value)}
          className={fieldClass()}
        />
      </div>
      <div className="-mx-2 mt-2 h-80 overflow-y-auto">
        {repos ? (
          <ul ref={rovingList}>
            {repos
              .filter(({ name }) => name.toLowerCase().includes(wanted))
              .map((repo) => (
                <Repo
                  key={repo.name}
                  repo={repo}
                  importing={importing === repo.name}
                  disabled={importing !== null}
                  onImport={() => importRepo(repo.name)}
                />
              ))}
          </ul>
        ) : list.problem ? (
          <FailedState onRetry={list.reload}>{list.problem}</FailedState>
        ) : (
          <LoadingState />
        )}
      </div>
      {refusal && (
        <Notice tone="failed" className="mt-3">
          {refusal}
        </Notice>
      )}
    </>
  )
}

type RepoProps = { repo: GithubRepo; importing: boolean; disabled: boolean; onImport: () => void }

const Repo = ({ repo, importing, disabled, onImport }: RepoProps) => (
  <li>
    <button
      type="button"
      disabled={disabled}
      onClick={onImport}
      className={classes(
        'flex min-h-8 w-full items-center gap-2 rounded-lg px-2 text-left -outline-offset-2 enabled:hover:bg-muted',
        !importing && 'disabled:opacity-50',
      )}
    >
      <span {...tooltip(repo.name)} className="min-w-0 flex-1 truncate">
        {repo.name}
      </span>
      {importing && (
        <span className="flex items-center gap-1.5 text-xs text-info">
          <Spinner />
          {UI.ghCloning}
        </span>
      )}
      {repo.private && <Badge tone="quiet">{GITHUB_COPY.private}</Badge>}
    </button>
  </li>
)
