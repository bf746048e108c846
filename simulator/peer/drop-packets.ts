import { execFileSync } from 'node:child_process'

/**
 * Lets no TCP packet pass to or from these ports, not even one that closes a connection, until the function that it gives
 * is called. Takes `nft` and root's rights, and changes the firewall: run it in a network namespace of its own.
 */
export function dropPackets(address: string, ports: number[]): () => void {
  const nft = (input: string) => void execFileSync('nft', ['-f', '-'], { input })
  const table = `table ip quorvane_${process.pid}_${address.replaceAll('.', '_')}_${ports[0]}`
  nft(`${table} {
    chain input {
      type filter hook input priority 0
      ip daddr ${address} tcp dport { ${ports.join(', ')} } drop
      ip saddr ${address} tcp sport { ${ports.join(', ')} } drop
    }
  }`)
  return () => nft(`delete ${table}`)
}
