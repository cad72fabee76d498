import { UI } from '../texts'

/** The code that the person enters on GitHub's page, with a link to that page. */
export const DeviceCode = ({ code, url }: { code: string; url: string }) => (
  <div role="status" className="mt-3 rounded-xl bg-muted p-3">
    <p className="select-text">{UI.ghCode(code)}</p>
    <a
      href={url}
      target="_blank"
      rel="noreferrer"
      className="mt-1 inline-block text-accent-text underline underline-offset-2"
    >
      {UI.ghOpenLogin}
    </a>
  </div>
)
