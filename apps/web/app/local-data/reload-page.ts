/** The page begins again. What is saved stays. */
export const reloadPage = () => location.reload()
