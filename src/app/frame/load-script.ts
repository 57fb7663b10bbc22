/** Adds an outside script to the page. Resolves when the script has run. */
export function loadScript(src: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = Object.assign(document.createElement('script'), { src, async: true });
    script.onload = () => resolve();
    script.onerror = () => {
      script.remove();
      reject(new Error(`Can't load ${src}`));
    };
    document.head.append(script);
  });
}
