/** Gives an element the HTML, and leaves alone what is there already: a long block that grows changes at its end only. */
export function growElement(element: Element, html: string): void {
  const wanted = document.createElement('template');
  wanted.innerHTML = html;
  growNode(element, wanted.content);
}

function growNode(present: ParentNode & Node, wanted: Node): void {
  let place = 0;
  const old = [...present.childNodes];
  const rest = [...wanted.childNodes];
  while (rest[place] && old[place]?.isEqualNode(rest[place]!)) place++;
  if (old[place] && rest[place] && becomes(old[place]!, rest[place]!)) place++;
  for (const node of old.slice(place)) node.remove();
  for (const node of rest.slice(place)) present.append(node);
}

/** Turns the node into the wanted one where that only adds to it. */
function becomes(node: Node, wanted: Node): boolean {
  if (node instanceof Text && wanted instanceof Text && wanted.data.startsWith(node.data)) {
    node.appendData(wanted.data.slice(node.length));
    return true;
  }
  if (!(node instanceof Element) || !node.cloneNode().isEqualNode(wanted.cloneNode())) return false;
  growNode(node, wanted);
  return true;
}
