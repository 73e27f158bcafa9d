// Where the windows in which mail is written go. Without them there are none.

export const ComposeWindowHost = () => null
