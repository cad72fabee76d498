export interface Skill {
  name: string
  description: string
  /** The person can choose it in the "/" menu. */
  userInvocable: boolean
}

export interface SkillMethods {
  'skills.list': (p: { sessionKey?: string }) => {
    /** The person's skills folder. */
    dir: string
    skills: Skill[]
    /** The skills in the application's own plug-in. */
    bundled: Skill[]
    /** The slash commands that the conversation's agent already knows, in lower case. */
    commands?: string[]
  }
}
