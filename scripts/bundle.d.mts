export function bundle(): void;
export function firstLoad(): string[];
