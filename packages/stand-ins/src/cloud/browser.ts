/**
 * An `openUrl` that acts like a person's browser during a sign-in. It follows the redirects to the application's
 * loopback page, and returns that page's text. With `email` it chooses that account.
 */
export const standInBrowser =
  (email?: string) =>
  async (address: string): Promise<string> => {
    const url = new URL(address)
    if (email) url.searchParams.set('login_hint', email)
    return (await fetch(url)).text()
  }
