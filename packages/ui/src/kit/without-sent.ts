/** Clears the `sent` texts of a form after they were stored, except those that the person has changed meanwhile. */
export const withoutSent = <Form extends Record<string, string>>(now: Form, sent: Partial<Form>): Form => {
  const unchanged = Object.keys(sent).filter((key) => now[key] === sent[key])
  return { ...now, ...Object.fromEntries(unchanged.map((key) => [key, ''])) }
}
