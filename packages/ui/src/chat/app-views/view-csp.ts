/*
 * Builds one policy string from the domains that a view declares. Everything starts out blocked,
 * and each of the four lists opens only its own directives.
 */
import { type AppCsp, appOrigins } from '@pelmoria/contract'

/** The Content-Security-Policy of a view: what it may load and connect to. */
export const viewCsp = (csp: AppCsp): string => {
  const [connect, resource, frame, base] = [
    csp.connectDomains,
    csp.resourceDomains,
    csp.frameDomains,
    csp.baseUriDomains,
  ].map(appOrigins) as [string[], string[], string[], string[]]
  const orNone = (origins: string[]) => (origins.length > 0 ? origins : ["'none'"])
  // `base-uri` and `form-action` do not fall back to `default-src`: if they were left out, they
  // would be unrestricted.
  return [
    ['default-src', "'none'"],
    ['script-src', "'unsafe-inline'", ...resource],
    ['style-src', "'unsafe-inline'", ...resource],
    ['img-src', 'data:', 'blob:', ...resource],
    ['font-src', 'data:', ...resource],
    ['media-src', 'data:', 'blob:', ...resource],
    ['connect-src', ...orNone(connect)],
    ['frame-src', ...orNone(frame)],
    ['base-uri', ...orNone(base)],
    ['object-src', "'none'"],
    ['form-action', "'none'"],
  ]
    .map((directive) => directive.join(' '))
    .join('; ')
}
