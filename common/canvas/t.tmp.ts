/*
 * Builds canvases of several shapes, lays each out with 'auto' and prints the node count, the time
 * taken and the number of overlapping pairs. Nothing is asserted: the runs start when the module
 * loads, and their output has to be read.
 */
import { applyCanvasLayout, moveToLayout } from './layout/applyCanvasLayout';
import { withSize } from './layout/simpleLayouts';
import { readCanvas } from '.';
function board(k:number, shots:number, group=false){
  const nodes:any[]=[{id:'b'+k,type:'storyboard',data:{shots:Array.from({length:shots},(_,i)=>({id:`${k}s${i}`,shotNumber:i+1}))}}]; const edges:any[]=[];
  for(let i=0;i<shots;i++){ const s=`${k}s${i}`;
    const p = group?{parentId:'g'+s}:{};
    if(group) nodes.push({id:'g'+s,type:'nodeGroup',data:{label:'g',collapsed:false}});
    for(const [t,n] of [['aiImage','i'],['aiVideo','v'],['aiAudio','a'],['aiSfx','f']]) nodes.push({id:n+s,type:t,data:{prompt:'x'},...p});
    const h='shot-'+s;
    // The video hangs from the image, while sound and effect hang from the shot's own handle, so
    // each shot has one branch two steps deep.
    edges.push({source:'b'+k,sourceHandle:h,target:'i'+s},{source:'i'+s,target:'v'+s},{source:'b'+k,sourceHandle:h,target:'a'+s},{source:'b'+k,sourceHandle:h,target:'f'+s});
  }
  return {nodes,edges};
}
function run(name:string, parts:{nodes:any[],edges:any[]}[], extra:any[]=[], ee:any[]=[]){
  const c=readCanvas(JSON.stringify({nodes:[...parts.flatMap(p=>p.nodes),...extra],edges:[...parts.flatMap(p=>p.edges),...ee]}));
  const t=performance.now(); const placed=applyCanvasLayout('auto',c.nodes,c.edges); const ms=performance.now()-t;
  const moved=moveToLayout(c.nodes.map(n=>n.type==='nodeGroup'?n:({...n,measured:withSize(n) as any})),placed);
  let over=0; const top=moved.map(n=>({n,b:withSize(n)}));
  // Only nodes with the same parent are compared. Boxes that merely touch do not count: one at x 0
  // with width 100 and one at x 100 are apart. The first two pairs are printed, the rest only
  // counted.
  for(let i=0;i<top.length;i++)for(let j=i+1;j<top.length;j++){const a=top[i]!,b=top[j]!; if((a.n.parentId??'')!==(b.n.parentId??''))continue; const A=a.b,B=b.b; if(A.position.x<B.position.x+B.width&&B.position.x<A.position.x+A.width&&A.position.y<B.position.y+B.height&&B.position.y<A.position.y+A.height) {over++; if(over<3)console.log(a.n.id,b.n.id,A,B)}}
  console.log(name,c.nodes.length,'ms',ms.toFixed(0),'overlaps',over);
}
run('one', [board(1,12)]);
run('grouped', [board(1,12,true)]);
run('many', Array.from({length:10},(_,k)=>board(k,12)));
run('joined', [board(1,12)], [{id:'d',type:'ltxDirector',data:{}},{id:'m',type:'aiMusic',data:{}},{id:'sc',type:'canvasScene',data:{content:'x'}}], [{source:'b1',target:'d'},{source:'v1s0',target:'d'},{source:'v1s1',target:'d'}]);
run('loose', [], Array.from({length:500},(_,i)=>({id:'x'+i,type:'aiImage',data:{}})));
// Each source gets up to three targets: x0 leads to x1, x2 and x3, x1 to x4, x5 and x6. The edges
// end at x480, so the last 19 nodes stay loose.
run('chain', [], Array.from({length:500},(_,i)=>({id:'x'+i,type:i%2?'aiImage':'aiVideo',data:{}})), Array.from({length:480},(_,i)=>({source:'x'+Math.floor(i/3),target:'x'+(i+1)})));
