/**
 * An `openUrl` that does what a person's browser does in a sign-in: it follows the redirects to the
 * application's loopback page, whose text it gives. With `email` it chooses that account.
 */
export const standInBrowser =
  (email?: string) =>
  async (address: string): Promise<string> => {
    const url = new URL(address)
    if (email) url.searchParams.set('login_hint', email)
    return (await fetch(url)).text()
  }
