const losses = new Set<{ name: string }>();

const tellWindow = () => api.windowAskOnClose([...losses].map(({ name }) => name).join('、'));

/** Has the window ask before it closes, naming what would be lost, until the returned function is called. */
export function askBeforeClosing(name: string): () => void {
  const loss = { name };
  losses.add(loss);
  tellWindow();
  return () => {
    losses.delete(loss);
    tellWindow();
  };
}
