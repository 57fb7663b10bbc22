export function material(name: string): string;
